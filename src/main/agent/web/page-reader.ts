// Converts a web page in a thread, which is ended if the page takes too long.
import { parentPort, workerData } from 'node:worker_threads'
import { readHtmlPage } from './html-page'

const { html, address } = workerData
parentPort?.postMessage(readHtmlPage(html, address))

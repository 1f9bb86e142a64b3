// Runs in a thread of its own, which is ended when a page takes too long.
import { parentPort, workerData } from 'node:worker_threads'
import { readHtmlPage } from './html-page'

const { html, address } = workerData
parentPort?.postMessage(readHtmlPage(html, address))

// Runs before the page's own scripts and gives the page `nuv`, its only way to reach the main process.
import { buildBridgeApi } from './bridge-api'

__desktopBridge.publish('nuv', buildBridgeApi(__desktopBridge))

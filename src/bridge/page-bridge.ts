// Runs before the page's own scripts and gives the page `nuv`, by which it calls the main process or, in the
// workspace of the parallel search, the helper.
import { buildBridgeApi } from './bridge-api'

__desktopBridge.publish('nuv', buildBridgeApi(__desktopBridge))

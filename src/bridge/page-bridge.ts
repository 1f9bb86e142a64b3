// Runs before the page does and gives it its only road to the process behind it.
import { buildBridgeApi } from './bridge-api'

__desktopBridge.publish('nuv', buildBridgeApi(__desktopBridge))

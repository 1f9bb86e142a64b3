export * from '../../platform/virtual-desktop/virtual-desktop'

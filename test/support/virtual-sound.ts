export * from '../../platform/virtual-desktop/virtual-sound'

export * from '../../platform/virtual-desktop/wait-until'

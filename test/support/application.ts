export * from '../../platform/virtual-desktop/application'

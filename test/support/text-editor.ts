export * from '../../platform/virtual-desktop/text-editor'

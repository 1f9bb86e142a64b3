interface ShippedPackages {
  /** Name of the group of packages. The page doesn't show it. */
  id: string
  packages: { name: string; version: string; license: string }[]
}

declare global {
  /** The open-source packages that the application contains. The build inserts this list. */
  var NUV_OPEN_SOURCE_NOTICES: { sections: ShippedPackages[] } | undefined
}

export const OPEN_SOURCE_NOTICES = {
  sections: [],
  ...globalThis.NUV_OPEN_SOURCE_NOTICES,
  /** Translation keys of the paragraphs above the list of packages. */
  statementParagraphs: [
    'Nuvra 使用了以下开源软件，感谢所有贡献者。',
    '各组件的权利归其作者所有，并适用各自的原始许可证。',
    '具体授权以各组件随附的许可证为准。',
  ],
}

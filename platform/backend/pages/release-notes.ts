export type ReleaseNote = {
  version: string
  title: string
  title_en: string
  date: string
  cover: string | null
  body: string
  body_en: string
}

/** The notes of all releases, the newest first. */
export const releaseNotes: ReleaseNote[] = [
  {
    version: '1.0.0',
    title: '第一个版本',
    title_en: 'The first version',
    date: '2026-12-31',
    cover: null,
    body: '按下快捷键，说话，再按一次：整理好的文字就出现在你正在使用的应用里。',
    body_en: 'Press a key, speak, press it again: polished text stands in the application you are using.',
  },
]

export const findReleaseNote = (version: string) => releaseNotes.find(note => note.version === version)

export function summaryOf({ version, title, title_en, date, cover }: ReleaseNote) {
  return { version, title, title_en, date, cover }
}

/**
 * Gives the English for exporting recordings and for those that have no matching record. The size
 * is inserted as it is given, without a unit from here, so it has to arrive ready to read: 3 and
 * “12 MB” give “3 recordings without a matching record (12 MB)”. The message about a failed move
 * also promises that the record is unchanged, which the code that shows it must keep true.
 */
export const recordings: Record<string, string> = {
  'Nuvra 录音 · {{count}} 个文件': 'Nuvra recordings · {{count}} files',
  '{{count}} 个无对应记录的录音（{{bytes}}）': '{{count}} recordings without a matching record ({{bytes}})',
  选择导出目录: 'Choose export folder',
  '录音无法移到笔记，记录未改动': 'The recording can’t be moved to the notes. The record was left as it is.',
}

import type { Editor } from '@tiptap/core'
import {
  Bold,
  Code,
  Heading1,
  Heading2,
  Heading3,
  Italic,
  Link,
  List,
  ListOrdered,
  ListTodo,
  type LucideIcon,
  Pilcrow,
  SquareCode,
  Strikethrough,
  TextQuote,
  Underline,
} from 'lucide-react'

type Chain = ReturnType<Editor['chain']>

interface EditorCommand {
  key: string
  /** Translation key of the command's name. */
  label: string
  run: (chain: Chain) => Chain
  danger?: boolean
}

interface BlockType extends EditorCommand {
  icon: LucideIcon
  isActive: (editor: Editor) => boolean
}

const CONTAINERS = ['bulletList', 'orderedList', 'taskList', 'blockquote']

const TEXT: BlockType = {
  key: 'paragraph',
  label: '正文',
  icon: Pilcrow,
  run: chain => chain,
  isActive: editor => editor.isActive('paragraph') && !CONTAINERS.some(name => editor.isActive(name)),
}

const heading = (level: 1 | 2 | 3, label: string, icon: LucideIcon): BlockType => ({
  key: `h${level}`,
  label,
  icon,
  run: chain => chain.setHeading({ level }),
  isActive: editor => editor.isActive('heading', { level }),
})

const block = (key: string, label: string, icon: LucideIcon, run: BlockType['run']): BlockType => ({
  key,
  label,
  icon,
  run,
  isActive: editor => editor.isActive(key),
})

/** Types that a block can be turned into. `run` starts from a plain paragraph. */
export const BLOCK_TYPES: BlockType[] = [
  TEXT,
  heading(1, '一级标题', Heading1),
  heading(2, '二级标题', Heading2),
  heading(3, '三级标题', Heading3),
  block('bulletList', '无序列表', List, chain => chain.toggleBulletList()),
  block('orderedList', '有序列表', ListOrdered, chain => chain.toggleOrderedList()),
  block('taskList', '任务列表', ListTodo, chain => chain.toggleTaskList()),
  block('blockquote', '引用', TextQuote, chain => chain.toggleBlockquote()),
  block('codeBlock', '代码块', SquareCode, chain => chain.toggleCodeBlock()),
]

export function currentBlockType(editor: Editor): BlockType {
  return BLOCK_TYPES.find(type => type !== TEXT && type.isActive(editor)) ?? TEXT
}

export function turnInto(editor: Editor, type: BlockType): void {
  // Turns code into a paragraph first, which replaces its line ends by line breaks.
  type.run(editor.chain().focus().setParagraph().clearNodes()).run()
}

interface InlineMark extends EditorCommand {
  icon: LucideIcon
}

export const INLINE_MARKS: InlineMark[] = [
  { key: 'bold', label: '加粗', icon: Bold, run: chain => chain.toggleBold() },
  { key: 'italic', label: '斜体', icon: Italic, run: chain => chain.toggleItalic() },
  { key: 'underline', label: '下划线', icon: Underline, run: chain => chain.toggleUnderline() },
  { key: 'strike', label: '删除线', icon: Strikethrough, run: chain => chain.toggleStrike() },
  { key: 'code', label: '行内代码', icon: Code, run: chain => chain.toggleCode() },
]

/** The button for links. It has no `run`, since the user has to enter an address first. */
export const LINK_MARK = { key: 'link', label: '链接', icon: Link }

export const TABLE_COMMANDS: EditorCommand[] = [
  { key: 'addRowBefore', label: '上方插入行', run: chain => chain.addRowBefore() },
  { key: 'addRowAfter', label: '下方插入行', run: chain => chain.addRowAfter() },
  { key: 'addColumnBefore', label: '左侧插入列', run: chain => chain.addColumnBefore() },
  { key: 'addColumnAfter', label: '右侧插入列', run: chain => chain.addColumnAfter() },
  { key: 'deleteRow', label: '删除行', run: chain => chain.deleteRow() },
  { key: 'deleteColumn', label: '删除列', run: chain => chain.deleteColumn() },
  { key: 'deleteTable', label: '删除表格', run: chain => chain.deleteTable(), danger: true },
]

export const INSERT_TABLE: EditorCommand = {
  key: 'insertTable',
  label: '插入表格 3×3',
  run: chain => chain.insertTable({ rows: 3, cols: 3, withHeaderRow: true }),
}

/*
 * Gives each known tool name a label and an icon, and falls back to the bare name with a wrench
 * for the rest. The texts are returned untranslated, so the caller has to translate them before
 * display.
 */
import {
  FilePen,
  FileText,
  GitBranch,
  Globe,
  type LucideIcon,
  NotebookPen,
  NotebookText,
  Search,
  Settings2,
  SquareTerminal,
  Trash2,
  Wrench,
} from 'lucide-react'

interface ToolLabel {
  /** To be translated. */
  text: string
  icon: LucideIcon
}

/**
 * `Partial` makes a lookup possibly `undefined` for the type checker, so the fallback can't be
 * forgotten. Several tools may share a label, as `read_file` and `read_files` do.
 */
const AGENT_TOOL_LABELS: Partial<Record<string, ToolLabel>> = {
  web_search: { text: '搜索网页', icon: Search },
  web_fetch: { text: '抓取网页', icon: Globe },
  run_shell: { text: '运行命令', icon: SquareTerminal },
  read_file: { text: '读取文件', icon: FileText },
  read_files: { text: '读取文件', icon: FileText },
  list_files: { text: '列出文件', icon: FileText },
  search_files: { text: '搜索文件', icon: Search },
  grep_files: { text: '搜索内容', icon: Search },
  find_files: { text: '查找文件', icon: Search },
  write_file: { text: '写入文件', icon: FilePen },
  apply_patch: { text: '应用修改', icon: FilePen },
  git_status: { text: 'Git 状态', icon: GitBranch },
  git_diff: { text: 'Git 差异', icon: GitBranch },
  list_notes: { text: '列出笔记', icon: NotebookText },
  read_note: { text: '读取笔记', icon: NotebookText },
  search_notes: { text: '搜索笔记', icon: Search },
  create_note: { text: '创建笔记', icon: NotebookPen },
  update_note: { text: '修改笔记', icon: FilePen },
  delete_note: { text: '删除笔记', icon: Trash2 },
  get_app_settings: { text: '读取设置', icon: Settings2 },
  update_app_settings: { text: '修改设置', icon: Settings2 },
}

/** A tool that has no label of its own goes by its name. */
export function labelOfTool(name: string): ToolLabel {
  // `Object.hasOwn` keeps inherited members out: a tool named `constructor` gets its own name as
  // the label, not a function of the prototype.
  return (Object.hasOwn(AGENT_TOOL_LABELS, name) && AGENT_TOOL_LABELS[name]) || { text: name, icon: Wrench }
}

import {
  Bot,
  Brain,
  CalendarDays,
  FilePen,
  FileText,
  FolderOpen,
  Globe,
  type LucideIcon,
  Mail,
  MessageCircleQuestionMark,
  NotebookPen,
  NotebookText,
  Search,
  Settings2,
  SquareTerminal,
  Trash2,
  Wrench,
} from 'lucide-react'
import type { AgentToolName, WorkspaceToolName } from '#shared/agent/tool-names'

interface ToolStep {
  icon: LucideIcon
  /** Translation key of the text for a running or failed step. `done` is the one for a successful step. */
  doing: string
  done: string
  /** Members of the tool's input or output, such as `title`. The first one with a value follows the text. */
  about?: readonly string[]
}

/** The texts and icons with which the user sees the steps of the agent. */
const TOOL_STEPS: Record<AgentToolName | WorkspaceToolName, ToolStep> = {
  list_notes: { icon: NotebookText, doing: '浏览笔记', done: '已浏览笔记' },
  read_note: { icon: NotebookText, doing: '读取笔记', done: '已读取笔记', about: ['title'] },
  search_notes: { icon: Search, doing: '在笔记中搜索', done: '已在笔记中搜索', about: ['query'] },
  create_note: { icon: NotebookPen, doing: '写笔记', done: '已写好笔记', about: ['title', 'content'] },
  update_note: { icon: NotebookPen, doing: '修改笔记', done: '已修改笔记', about: ['title'] },
  delete_note: { icon: Trash2, doing: '删除这条笔记', done: '已删除笔记', about: ['title'] },
  get_app_settings: { icon: Settings2, doing: '读取设置', done: '已读取设置' },
  update_app_settings: { icon: Settings2, doing: '修改设置', done: '已修改设置' },
  read_memory: { icon: Brain, doing: '读取记忆', done: '已读取记忆' },
  remember_context: { icon: Brain, doing: '记下', done: '已记下', about: ['memory'] },
  web_search: { icon: Search, doing: '搜索网页', done: '已搜索网页', about: ['query'] },
  web_fetch: { icon: Globe, doing: '读取网页', done: '已读取网页', about: ['url'] },
  notion_search: { icon: Search, doing: '搜索 Notion', done: '已搜索 Notion', about: ['query'] },
  gmail_search: { icon: Mail, doing: '搜索 Gmail', done: '已搜索 Gmail', about: ['query'] },
  google_calendar_list: { icon: CalendarDays, doing: '读取日历', done: '已读取日历' },
  ask_user: { icon: MessageCircleQuestionMark, doing: '问你', done: '已问你', about: ['question'] },
  delegate_task: { icon: Bot, doing: '交给子 Agent', done: '已交给子 Agent', about: ['task'] },
  read: { icon: FileText, doing: '读取文件', done: '已读取文件', about: ['path'] },
  ls: { icon: FolderOpen, doing: '查看文件夹', done: '已查看文件夹', about: ['path'] },
  find: { icon: Search, doing: '查找文件', done: '已查找文件', about: ['name'] },
  grep: { icon: Search, doing: '在文件中搜索', done: '已在文件中搜索', about: ['pattern'] },
  edit: { icon: FilePen, doing: '修改文件', done: '已修改文件', about: ['path'] },
  write: { icon: FilePen, doing: '写入文件', done: '已写入文件', about: ['path'] },
  bash: { icon: SquareTerminal, doing: '运行', done: '已运行', about: ['command'] },
}

/** The text and icon of a tool. An unknown tool, from a record of another version, is shown by its name. */
export function toolStep(name: string): ToolStep {
  return Object.hasOwn(TOOL_STEPS, name)
    ? TOOL_STEPS[name as keyof typeof TOOL_STEPS]
    : { icon: Wrench, doing: name, done: name }
}

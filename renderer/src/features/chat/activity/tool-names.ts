import i18next from 'i18next';
import {
  AppWindow,
  Calculator,
  Clock,
  Database,
  FileOutput,
  FileText,
  Globe,
  ListChecks,
  type LucideIcon,
  NotebookPen,
  Table,
  TextSearch,
  Wrench,
} from 'lucide-react';
import { AnswerPhase } from '#shared/service-api/conversations.ts';

/** The keys of texts that can't be derived from the tool's name. */
const otherNames: Record<string, string> = {
  search_documents: 'searchContent',
  exec_command: 'executeCommand',
  computer_ax_tree: 'computerRead',
  computer_request_apps: 'computerApps',
  computer_request_enable: 'computerApps',
  browser_snapshot: 'browserRead',
  browser_press_key: 'browserKey',
  browser_go_back: 'browserNavigate',
  browser_request_login: 'browserLogin',
  computer_request_login: 'browserLogin',
  computer_upload_file: 'computerUpload',
  computer_save_file: 'computerSave',
  computer_office_list: 'officeList',
  computer_office_read: 'officeRead',
  computer_office_edit: 'officeEdit',
  computer_office_run: 'officeEdit',
  computer_office_save: 'officeSave',
  computer_office_close: 'officeClose',
};

/** The icon of the first pattern that matches a tool's name. */
const icons: readonly [words: RegExp, icon: LucideIcon][] = [
  [/search|find|paths|browse_path/, TextSearch],
  [/canvas/, NotebookPen],
  [/workbook|spreadsheet|table/, Table],
  [/database/, Database],
  [/browser/, Globe],
  [/computer|office/, AppWindow],
  [/export|deliver|convert/, FileOutput],
  [/document|template|file/, FileText],
  [/calculate|analy/, Calculator],
  [/time/, Clock],
];

/** The name of a tool, or of what is done with the answer in place of calling one. */
export function toolLabel(tool: string): string {
  const phase = AnswerPhase.safeParse(tool).data;
  if (phase) return i18next.t(`chat:activity.answerPhase.${phase}`);
  const name = otherNames[tool] ?? tool.replace(/_(\w)/g, (_match, letter: string) => letter.toUpperCase());
  const key = `chat:activity.tools.${name}`;
  return i18next.exists(key)
    ? i18next.t(key as 'chat:activity.tools.other')
    : i18next.t('chat:activity.tools.fallback', { name: tool });
}

/** Says that a check has ended. Other phases are only named. */
export function doneLabel(phase: AnswerPhase): string {
  const key = `chat:activity.answerPhase.done.${phase}`;
  return i18next.exists(key) ? i18next.t(key as 'chat:activity.answerPhase.done.citing') : toolLabel(phase);
}

/** Commands are counted separately from other tools. */
export function isCommand(tool: string): boolean {
  return /^(?:exec(?:ute)?_command|computer_shell)$/.test(tool);
}

export function toolIcon(tool: string): LucideIcon {
  if (AnswerPhase.safeParse(tool).success) return ListChecks;
  return icons.find(([words]) => words.test(tool))?.[1] ?? Wrench;
}

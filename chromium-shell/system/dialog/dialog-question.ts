import type { FileFilter, MessageBoxOptions, OpenDialogOptions, SaveDialogOptions } from 'electron';

export interface DialogQuestion {
  kind: 'message' | 'open' | 'save' | 'error' | 'notification';
  title: string;
  message: string;
  detail: string;
  buttons: string[];
  defaultPath: string;
  type?: MessageBoxOptions['type'];
  defaultId?: number;
  checkboxLabel?: string;
  checkboxChecked?: boolean;
  buttonLabel?: string;
  filters?: FileFilter[];
  properties?: (
    | NonNullable<OpenDialogOptions['properties']>[number]
    | NonNullable<SaveDialogOptions['properties']>[number]
  )[];
}

/** `button`: label of the selected button; `paths`: selected files. */
export interface DialogAnswer {
  button?: string;
  checkboxChecked?: boolean;
  paths?: string[];
}

export function toQuestion(
  kind: DialogQuestion['kind'],
  {
    title = '',
    message = '',
    detail = '',
    buttons = [],
    defaultPath = '',
    ...others
  }: Partial<DialogQuestion>,
): DialogQuestion {
  return { ...others, kind, title, message, detail, buttons, defaultPath };
}

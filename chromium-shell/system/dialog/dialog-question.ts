export interface DialogQuestion {
  kind: 'message' | 'open' | 'save' | 'error';
  title: string;
  message: string;
  detail: string;
  buttons: string[];
  defaultPath: string;
}

/** `button` is the label of a message box's button, `paths` what is chosen in a file dialog. */
export interface DialogAnswer {
  button?: string;
  checkboxChecked?: boolean;
  paths?: string[];
}

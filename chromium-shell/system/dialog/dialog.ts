import type {
  MessageBoxOptions,
  MessageBoxReturnValue,
  MessageBoxSyncOptions,
  OpenDialogOptions,
  OpenDialogReturnValue,
  OpenDialogSyncOptions,
  SaveDialogOptions,
  SaveDialogReturnValue,
  SaveDialogSyncOptions,
} from 'electron';
import { requireReady } from '../../environment/readiness.ts';
import { askOnConsole } from './ask-on-console.ts';
import type { DialogAnswer, DialogQuestion } from './dialog-question.ts';

type WithWindow<Options> = [options: Options] | [window: unknown, options: Options];

export const dialog = createDialog((question) => {
  if (question.kind !== 'error') requireReady('dialog module can only be used after app is ready');
  return askOnConsole(question);
});

/** Dialogs that nobody draws: each is a question to `ask`, and cancelled where that has no answer. */
export function createDialog(ask: (question: DialogQuestion) => DialogAnswer) {
  function show(kind: DialogQuestion['kind'], options: Partial<DialogQuestion>): DialogAnswer {
    const { title = '', message = '', detail = '', buttons = [], defaultPath = '' } = options;
    return ask({ kind, title, message, detail, buttons, defaultPath });
  }

  function showMessageBox(options: MessageBoxOptions): MessageBoxReturnValue {
    const { buttons = ['OK'], cancelId = cancelButtonOf(buttons), checkboxChecked = false } = options;
    const answer = show('message', { ...options, buttons });
    const response = buttons.indexOf(answer.button ?? '');
    return {
      response: response === -1 ? cancelId : response,
      checkboxChecked: answer.checkboxChecked ?? checkboxChecked,
    };
  }

  return {
    showMessageBoxSync: (...args: WithWindow<MessageBoxSyncOptions>): number =>
      showMessageBox(optionsOf(args)).response,

    showMessageBox: async (...args: WithWindow<MessageBoxOptions>): Promise<MessageBoxReturnValue> =>
      showMessageBox(optionsOf(args)),

    showOpenDialogSync(...args: WithWindow<OpenDialogSyncOptions>): string[] | undefined {
      const { paths } = show('open', optionsOf(args));
      return paths?.length ? paths : undefined;
    },

    async showOpenDialog(...args: WithWindow<OpenDialogOptions>): Promise<OpenDialogReturnValue> {
      const { paths = [] } = show('open', optionsOf(args));
      return { canceled: paths.length === 0, filePaths: paths };
    },

    showSaveDialogSync: (...args: WithWindow<SaveDialogSyncOptions>): string =>
      show('save', optionsOf(args)).paths?.[0] ?? '',

    async showSaveDialog(...args: WithWindow<SaveDialogOptions>): Promise<SaveDialogReturnValue> {
      const [filePath = ''] = show('save', optionsOf(args)).paths ?? [];
      return { canceled: filePath === '', filePath };
    },

    showErrorBox(title: string, content: string): void {
      console.error(`${title}\n${content}`);
      show('error', { title, message: content });
    },
  };
}

function optionsOf<Options>(args: WithWindow<Options>): Options {
  return args.at(-1) as Options;
}

/** The button that stands for closing the dialog without a choice, as Electron finds it. */
function cancelButtonOf(buttons: readonly string[]): number {
  return Math.max(
    buttons.findIndex((label) => /^(cancel|no)$/i.test(label)),
    0,
  );
}

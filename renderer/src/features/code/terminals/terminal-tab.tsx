import { joinStops } from '#renderer/shared/join-stops.ts';
import '@xterm/xterm/css/xterm.css';
import { FitAddon } from '@xterm/addon-fit';
import { Terminal } from '@xterm/xterm';
import i18next from 'i18next';
import { useEffect, useRef } from 'react';
import { openExternalLink } from '#renderer/shared/links/open-external-link.ts';
import { forgetTerminal, keepTerminal } from './kept-terminals.ts';
import styles from './terminals.module.css';

const ESCAPE_WAITS_MS = 500;

interface TerminalTabProps {
  projectPath: string;
  /** The id of a running terminal from an earlier view. */
  leftId?: string;
  isActive: boolean;
  /** Called when the tab is removed. If it returns false, the shell keeps running for the next view of the folder. */
  isClosed(): boolean;
  onExit(): void;
}

export function TerminalTab({ projectPath, leftId, isActive, isClosed, onExit }: TerminalTabProps) {
  const elementRef = useRef<HTMLDivElement>(null);
  const shownRef = useRef<ReturnType<typeof showTerminal>>(undefined);
  const onExitRef = useRef(onExit);
  useEffect(() => {
    onExitRef.current = onExit;
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: a terminal stays in the folder in which it was opened.
  useEffect(() => {
    if (!elementRef.current) return;
    const shown = showTerminal(elementRef.current, projectPath, leftId, () => onExitRef.current());
    shownRef.current = shown;
    return () => shown.dispose(isClosed());
  }, []);
  // A terminal from an earlier view doesn't take the focus at first: users who open a session want to write a prompt.
  const takesFocus = useRef(leftId === undefined);
  useEffect(() => {
    if (isActive) shownRef.current?.activate(takesFocus.current);
    takesFocus.current = true;
  }, [isActive]);

  return <div ref={elementRef} data-ui="code.terminal.tab" hidden={!isActive} className={styles.screen} />;
}

function showTerminal(
  element: HTMLElement,
  projectPath: string,
  leftId: string | undefined,
  onExit: () => void,
) {
  const terminal = new Terminal({
    fontFamily: 'Menlo, Monaco, "Courier New", monospace',
    fontSize: 12,
    cursorBlink: true,
    scrollback: 5000,
    theme: { background: '#1e1e1e', foreground: '#e5e5e5' },
    linkHandler: {
      activate: (_event, address) => void openExternalLink(address),
      // Shows the real address, because the text of a link may name another one.
      hover: (_event, address) => {
        element.title = address;
      },
      leave: () => element.removeAttribute('title'),
    },
  });
  const fitting = new FitAddon();
  terminal.loadAddon(fitting);
  terminal.open(element);
  terminal.attachCustomKeyEventHandler(isForTerminal(terminal));

  let id: string | undefined;
  let isGone = false;
  /** Output that arrives before the id of the new terminal is known. Null once it is known or opening has failed. */
  let early: { id: string; data: string }[] | null = [];
  /** By quick people, who don't wait for the shell. */
  let typedBefore = '';
  const write = (data: string) => new Promise<void>((resolve) => terminal.write(data, resolve));
  const api = window.torvan.code;

  const adjustSize = () => {
    // A hidden element has no size to fit.
    if (element.clientWidth === 0 || element.clientHeight === 0) return;
    fitting.fit();
    if (id !== undefined) void api.terminalResize(id, terminal.cols, terminal.rows);
  };
  const begin = (ownId: string) => {
    id = ownId;
    keepTerminal(projectPath, id);
    for (const piece of early ?? []) if (piece.id === id) terminal.write(piece.data);
    early = null;
    if (typedBefore) void api.terminalWrite(id, typedBefore);
    // Also tells the main process that the terminal is shown again, which sends its latest output.
    void api.terminalResize(id, terminal.cols, terminal.rows);
    adjustSize();
  };
  const open = async () => {
    // In development, React mounts each component twice. This keeps the first one from opening a terminal.
    await Promise.resolve();
    if (isGone) return;
    if (leftId !== undefined) {
      begin(leftId);
      return;
    }
    const opened = await api.terminalOpen({ projectPath, cols: terminal.cols, rows: terminal.rows });
    if (!opened.ok) {
      early = null;
      if (!isGone) terminal.write(`\x1b[31m${i18next.t('code:terminal.failed')}: ${opened.error}\x1b[0m\r\n`);
    } else if (isGone) void api.terminalClose(opened.data);
    else begin(opened.data);
  };

  const stopListening = joinStops([
    api.setListener('terminalData', (piece) => {
      if (id === undefined) early?.push(piece);
      // The main process sends no more output until this promise resolves.
      else if (piece.id === id) return write(piece.data);
    }),
    api.setListener('terminalExit', (exit) => {
      if (exit.id === id) onExit();
    }),
  ]);
  const keys = terminal.onData((data) => {
    if (id === undefined) typedBefore += data;
    else void api.terminalWrite(id, data);
  });
  const sizes = new ResizeObserver(adjustSize);
  sizes.observe(element);
  adjustSize();
  void open();

  return {
    activate(takesFocus: boolean) {
      adjustSize();
      if (takesFocus) terminal.focus();
    },
    dispose(isClosed: boolean) {
      isGone = true;
      sizes.disconnect();
      stopListening();
      keys.dispose();
      if (id !== undefined && isClosed) {
        forgetTerminal(projectPath, id);
        void api.terminalClose(id);
      } else if (id !== undefined) void api.terminalLeave(id);
      terminal.dispose();
    },
  };
}

/**
 * Decides which keys the terminal handles. On systems other than macOS, Ctrl+C copies if text is selected, and Ctrl+V
 * pastes.
 */
function isForTerminal(terminal: Terminal) {
  const isLeaving = leavesByKeys(terminal);
  return (event: KeyboardEvent): boolean => {
    if (event.type === 'keydown' && isLeaving(event.key)) return false;
    const { key, ctrlKey, altKey } = event;
    if (window.platform === 'darwin' || !ctrlKey || altKey) return true;
    const isCopying = key.toLowerCase() === 'c' && terminal.hasSelection();
    return !isCopying && key.toLowerCase() !== 'v';
  };
}

/**
 * Lets keyboard users leave the terminal with Escape and then Tab, unless a full-screen program is running. Escape is
 * therefore sent only after the next key or a short wait: with a Tab right after it, the shell would read both as one
 * key.
 */
function leavesByKeys(terminal: Terminal): (key: string) => boolean {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  const sendEscape = () => {
    clearTimeout(waiting);
    waiting = undefined;
    terminal.input('\x1b');
  };
  return (key) => {
    if (key === 'Shift') return false;
    if (waiting !== undefined && key === 'Tab') {
      clearTimeout(waiting);
      waiting = undefined;
      return true;
    }
    if (waiting !== undefined) sendEscape();
    if (key !== 'Escape' || terminal.buffer.active.type !== 'normal') return false;
    waiting = setTimeout(sendEscape, ESCAPE_WAITS_MS);
    return true;
  };
}

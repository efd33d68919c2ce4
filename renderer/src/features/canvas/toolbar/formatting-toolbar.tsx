/*
 * Builds the formatting controls: a select for the block type, toggle buttons from the `buttons`
 * table, a link button and one that inserts a table. Apart from the link button, each control
 * describes its change as a `Build` function, and `run` focuses the editor and applies it as one
 * chain. What appears active comes from `state`, so the controls hold nothing themselves.
 */
import type { ChainedCommands, Editor } from '@tiptap/core';
import {
  Bold,
  Code,
  Italic,
  List,
  ListOrdered,
  ListTodo,
  Minus,
  Quote,
  SquareCode,
  Strikethrough,
  Table,
} from 'lucide-react';
import { Fragment } from 'react';
import { useTranslation } from 'react-i18next';
import { ToolSelect } from '#renderer/shared/components/controls/tool-button.tsx';
import { focusEditor } from '#renderer/shared/keyboard/focus-editor.ts';
import styles from './editor-toolbar.module.css';
import { LinkButton } from './link-button.tsx';
import { ToolbarButton } from './toolbar-button.tsx';
import type { ToolbarState } from './use-toolbar-state.ts';

/**
 * Adds commands to a chain without running it. `run` does that, so an entry must not call `run()`
 * itself.
 */
type Build = (chain: ChainedCommands) => ChainedCommands;

/**
 * Each entry has an icon, the field of `ToolbarState` that shows it as active, and its command.
 * The name of the entry is also the end of its text key, as in `canvas.toolbar.bold`, so renaming
 * one needs a new text too. `horizontalRule` has null because it inserts something and has no
 * active state.
 */
const buttons = {
  bold: [Bold, 'isBold', (chain) => chain.toggleBold()],
  italic: [Italic, 'isItalic', (chain) => chain.toggleItalic()],
  strikethrough: [Strikethrough, 'isStrike', (chain) => chain.toggleStrike()],
  inlineCode: [Code, 'isCode', (chain) => chain.toggleCode()],
  blockquote: [Quote, 'isBlockquote', (chain) => chain.toggleBlockquote()],
  bulletList: [List, 'isBulletList', (chain) => chain.toggleBulletList()],
  orderedList: [ListOrdered, 'isOrderedList', (chain) => chain.toggleOrderedList()],
  taskList: [ListTodo, 'isTaskList', (chain) => chain.toggleTaskList()],
  codeBlock: [SquareCode, 'isCodeBlock', (chain) => chain.toggleCodeBlock()],
  horizontalRule: [Minus, null, (chain) => chain.setHorizontalRule()],
} as const satisfies Record<string, readonly [typeof Bold, keyof ToolbarState | null, Build]>;

type ButtonName = keyof typeof buttons;

interface Props {
  editor: Editor;
  state: ToolbarState;
}

/** Formats the selected text, or what is typed next. */
export function FormattingToolbar({ editor, state }: Props) {
  const { t } = useTranslation();
  const run = (build: Build) => {
    // Comes before the chain, so that typing can go on in the text after a control was used.
    focusEditor(editor);
    build(editor.chain()).run();
  };
  // `0` makes a paragraph, and `1` to `3` a heading of that level. Headings are toggled, so
  // applying the level that a block already has turns it back into a paragraph.
  const setLevel = (level: string) =>
    run((chain) =>
      level === '0' ? chain.setParagraph() : chain.toggleHeading({ level: Number(level) as 1 | 2 | 3 }),
    );
  // Takes names and not entries, so each group in the toolbar is a short list whose order is the
  // order on screen.
  const show = (names: readonly ButtonName[]) =>
    names.map((name) => {
      const [Icon, active, build] = buttons[name];
      return (
        <ToolbarButton
          key={name}
          icon={<Icon size={16} />}
          tooltip={t(`canvas.toolbar.${name}`)}
          active={active === null ? undefined : Boolean(state[active])}
          onMouseDown={() => run(build)}
        />
      );
    });
  // The position is the value of the option and must equal the heading level: `h2` is at index 2.
  // `setLevel` and `state.headingLevel` both rely on this order.
  const levels = ['paragraph', 'h1', 'h2', 'h3'] as const;
  return (
    <Fragment>
      <ToolSelect
        ariaLabel={t('canvas.heading.paragraph')}
        className={styles.blockType}
        options={levels.map((level, index) => ({ value: `${index}`, label: t(`canvas.heading.${level}`) }))}
        value={`${state.headingLevel}`}
        onChange={setLevel}
      />
      <hr />
      {show(['bold', 'italic', 'strikethrough', 'inlineCode'])}
      <LinkButton editor={editor} active={state.isLink} />
      <hr />
      {show(['blockquote', 'bulletList', 'orderedList', 'taskList'])}
      <hr />
      {show(['codeBlock', 'horizontalRule'])}
      <ToolbarButton
        icon={<Table size={16} />}
        tooltip={t('canvas.insertTable')}
        disabled={state.isTableActive}
        onMouseDown={() => run((chain) => chain.insertTable({ rows: 3, cols: 3, withHeaderRow: true }))}
      />
    </Fragment>
  );
}

import type { Editor } from '@tiptap/core';
import { Link } from 'lucide-react';
import { type FormEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { Popover } from '#renderer/shared/components/popover/popover.tsx';
import { focusEditor } from '#renderer/shared/keyboard/focus-editor.ts';
import { hasPreview, LinkPreview } from '#renderer/shared/links/link-card.tsx';
import { getLinkContext, type LinkContext, normaliseLinkUrl } from './link-context.ts';
import styles from './link-form.module.css';
import { ToolbarButton } from './toolbar-button.tsx';

export function LinkButton({ editor, active }: { editor: Editor; active: boolean }) {
  const { t } = useTranslation();
  const anchorRef = useRef<HTMLSpanElement>(null);
  const [context, setContext] = useState<LinkContext | null>(null);
  const close = () => setContext(null);
  return (
    <span ref={anchorRef} className={styles.anchor}>
      <ToolbarButton
        icon={<Link size={16} />}
        tooltip={t('canvas.link.button')}
        active={active}
        onMouseDown={() => setContext(getLinkContext(editor))}
      />
      <Popover
        open={context !== null}
        onClose={close}
        triggerRef={anchorRef}
        offset={8}
        label={t('canvas.link.title')}
      >
        {context && <LinkForm editor={editor} context={context} onClose={close} />}
      </Popover>
    </span>
  );
}

interface LinkFormProps {
  editor: Editor;
  context: LinkContext;
  onClose(): void;
}

function LinkForm({ editor, context, onClose }: LinkFormProps) {
  const { t } = useTranslation();
  const { from, to, isEmpty, isLinked, selectedText } = context;
  const [text, setText] = useState(selectedText);
  const [address, setAddress] = useState(context.linkUrl);
  const href = normaliseLinkUrl(address);
  const isComplete = href !== '' && (!isEmpty || text.trim() !== '');

  const apply = (event: FormEvent) => {
    event.preventDefault();
    if (!isComplete) return;
    focusEditor(editor);
    const chain = editor.chain();
    if (isEmpty) {
      const marks = [{ type: 'link', attrs: { href } }];
      chain.insertContentAt(from, { type: 'text', text: text.trim(), marks }).run();
    } else chain.setTextSelection({ from, to }).extendMarkRange('link').setLink({ href }).run();
    onClose();
  };
  const remove = () => {
    focusEditor(editor);
    editor.chain().setTextSelection({ from, to }).extendMarkRange('link').unsetLink().run();
    onClose();
  };

  return (
    <form className={styles.form} onSubmit={apply}>
      <h2>{t('canvas.link.title')}</h2>
      {isEmpty ? (
        <TextField
          autoFocus
          label={t('canvas.link.textLabel')}
          placeholder={t('canvas.link.textPlaceholder')}
          value={text}
          onChange={({ currentTarget }) => setText(currentTarget.value)}
        />
      ) : (
        <div className={styles.selected}>
          <strong>{t('canvas.link.selectedText')}</strong>
          <p>{selectedText}</p>
        </div>
      )}
      <TextField
        autoFocus={!isEmpty}
        label={t('canvas.link.urlLabel')}
        placeholder={t('canvas.link.urlPlaceholder')}
        value={address}
        onChange={({ currentTarget }) => setAddress(currentTarget.value)}
      />
      {isLinked && hasPreview(context.linkUrl) && <LinkPreview address={context.linkUrl} />}
      <footer>
        {isLinked && (
          <Button variant="ghost" className={styles.remove} onClick={remove}>
            {t('canvas.link.remove')}
          </Button>
        )}
        <Button variant="ghost" onClick={onClose}>
          {t('canvas.link.cancel')}
        </Button>
        <Button variant="primary" type="submit" disabled={!isComplete}>
          {t(isEmpty ? 'canvas.link.insert' : 'canvas.link.apply')}
        </Button>
      </footer>
    </form>
  );
}

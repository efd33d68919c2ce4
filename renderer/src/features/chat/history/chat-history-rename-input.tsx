import { Check } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import styles from './chat-history.module.css';

const MAX_TITLE_LENGTH = 100;

interface ChatHistoryRenameInputProps {
  title: string;
  onSave(title: string): void;
  onCancel(): void;
}

export function ChatHistoryRenameInput({ title, onSave, onCancel }: ChatHistoryRenameInputProps) {
  const { t } = useTranslation(['file', 'common']);
  const [text, setText] = useState(title);
  const save = () => {
    const trimmed = text.trim();
    if (trimmed === '' || trimmed === title) onCancel();
    else onSave(trimmed);
  };
  const handleKey = (event: KeyboardEvent) => {
    // While a Korean syllable is being composed, Enter only completes it.
    if (event.nativeEvent.isComposing || event.keyCode === 229) return;
    if (event.key === 'Enter') save();
    if (event.key === 'Escape') onCancel();
  };
  return (
    <div className={styles.rename}>
      <input
        // biome-ignore lint/a11y/noAutofocus: the field replaces the button that was just pressed.
        autoFocus
        aria-label={t('rename')}
        maxLength={MAX_TITLE_LENGTH}
        value={text}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={handleKey}
        onBlur={onCancel}
      />
      <IconButton
        label={t('common:confirm')}
        icon={<Check size={14} />}
        // Keeps the focus in the field: losing it would cancel the change before the click.
        onMouseDown={(event) => event.preventDefault()}
        onClick={save}
      />
    </div>
  );
}

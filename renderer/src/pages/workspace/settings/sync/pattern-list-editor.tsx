/*
 * Edits a list of glob patterns that its owner stores: a form adds one after an asynchronous
 * check, and a button on each entry removes it. Since the list may change during the check, both
 * ways build on the `latest` ref instead of the `patterns` of an old render. Changes leave through
 * `store` as a whole new array.
 */
import { CircleQuestionMark, X } from 'lucide-react';
import { type FormEvent, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { Popover } from '#renderer/shared/components/popover/popover.tsx';
import styles from './pattern-list-editor.module.css';

export interface PatternListEditorProps {
  label: string;
  placeholder: string;
  patterns: readonly string[];
  onChange: (patterns: readonly string[]) => void;
}

export function PatternListEditor({ label, placeholder, patterns, onChange }: PatternListEditorProps) {
  const { t } = useTranslation('settings');
  const [text, setText] = useState('');
  // Holds the refused pattern itself, so the error shows only while the trimmed text still equals
  // it. A late refusal of text that has since been altered therefore stays unseen.
  const [refused, setRefused] = useState<string | null>(null);
  /** A pattern is checked for a while, in which the list may change. */
  const latest = useRef(patterns);
  // Has no dependency list, so it runs after each commit and brings the ref in line with whatever
  // the owner passed last.
  useLayoutEffect(() => {
    latest.current = patterns;
  });
  const pattern = text.trim();

  // Sets the ref before telling the owner, so a second change made before the next render builds
  // on the first instead of overwriting it.
  const store = (changed: readonly string[]) => {
    latest.current = changed;
    onChange(changed);
  };
  const add = async (event: FormEvent) => {
    // Keeps the browser from submitting the form and reloading the page.
    event.preventDefault();
    // Empty text and duplicates end here without a check or a message; the text stays in the
    // field.
    if (!pattern || patterns.includes(pattern)) return;
    if (!(await isValidPattern(pattern))) {
      setRefused(pattern);
      return;
    }
    // Looks again, because the pattern may have arrived by another way during the check. A
    // duplicate would also give two list items the same key.
    if (!latest.current.includes(pattern)) store([...latest.current, pattern]);
    // Clears the field only if it still holds the added pattern; whatever was typed during the
    // check is kept.
    setText((current) => (current.trim() === pattern ? '' : current));
  };
  return (
    <>
      <form className={styles.add} onSubmit={(event) => void add(event)}>
        <TextField
          label={label}
          labelHidden
          className={styles.field}
          placeholder={placeholder}
          value={text}
          error={pattern === refused ? t('invalidGlobPattern') : null}
          onChange={(event) => {
            setText(event.target.value);
            setRefused(null);
          }}
        />
        <Button type="submit" variant="ghost" disabled={!pattern}>
          {t('addPattern')}
        </Button>
        <PatternHelp />
      </form>
      <ul className={styles.patterns} aria-label={label}>
        {patterns.map((each) => (
          <li key={each} title={each} className={styles.pattern}>
            <span>{each}</span>
            <button
              type="button"
              aria-label={t('removePattern', { pattern: each })}
              onClick={() => store(latest.current.filter((kept) => kept !== each))}
            >
              <X size={14} aria-hidden="true" />
            </button>
          </li>
        ))}
      </ul>
    </>
  );
}

async function isValidPattern(pattern: string): Promise<boolean> {
  // A rejected call becomes undefined and so counts as invalid, which means a failed check refuses
  // the pattern instead of throwing out of `add`.
  const answer = await window.torvan.docSync.validateGlobPattern(pattern).catch(() => undefined);
  return answer?.ok === true && answer.data === true;
}

function PatternHelp() {
  const { t } = useTranslation('settings');
  const buttonRef = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  // One text names the button, the popover and the table, so they agree for screen readers.
  const title = t('patternHelp.title');
  return (
    <>
      <IconButton
        ref={buttonRef}
        label={title}
        icon={<CircleQuestionMark size={16} />}
        className={styles.helpButton}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      />
      <Popover open={isOpen} onClose={() => setIsOpen(false)} triggerRef={buttonRef} label={title}>
        <table className={styles.help}>
          <caption>{title}</caption>
          <tbody>
            {t('patternHelp.rows', { returnObjects: true }).map(({ pattern, desc }) => (
              <tr key={pattern}>
                <th scope="row">{pattern}</th>
                <td>{desc}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </Popover>
    </>
  );
}

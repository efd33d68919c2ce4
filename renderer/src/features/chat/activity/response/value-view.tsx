import { ChevronDown, ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import styles from './tool-response.module.css';

/** How many members of a list or object are shown at first, and added with each click. */
const MEMBERS = 50;
/** The length of the summary beside a closed member. */
const SUMMARY_LENGTH = 200;
const MAX_DEPTH = 5;
/** Longer texts can be opened, because they may not fit in their line. */
const LINE_LENGTH = 20;

/** Shows a response of any form as a tree. */
export function ValueView({ value, isLarge }: { value: unknown; isLarge: boolean }) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity.viewer' });
  return (
    <>
      <p className={styles.quiet}>
        {t('unsupported')} {isLarge && t('large')}
      </p>
      {isComposite(value) ? <Members value={value} /> : <p className={styles.value}>{String(value)}</p>}
    </>
  );
}

function Members({ value }: { value: object }) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity.response' });
  const [shown, setShown] = useState(MEMBERS);
  const members = Object.entries(value);
  return (
    <ul className={styles.members}>
      {members.slice(0, shown).map(([name, member]) => (
        <Member key={name} name={name} value={member} />
      ))}
      {members.length > shown && (
        <li className={styles.rest}>
          <Button variant="ghost" size="small" onClick={() => setShown(shown + MEMBERS)}>
            {t('more')}
          </Button>
          {t('loadedItems', { loaded: shown, total: members.length })}
        </li>
      )}
    </ul>
  );
}

function Member({ name, value }: { name: string; value: unknown }) {
  const [isOpen, setIsOpen] = useState(false);
  const summary = summarize(value);
  const opens = isComposite(value) ? Object.keys(value).length > 0 : summary.length > LINE_LENGTH;
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  const content = (
    <>
      <i>{opens && <Chevron size={12} strokeWidth={2} aria-hidden="true" />}</i>
      <b>{name}</b> {!isOpen && <span>{summary}</span>}
    </>
  );
  return (
    <li>
      {opens ? (
        <button
          type="button"
          className={styles.member}
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          {content}
        </button>
      ) : (
        <p className={styles.member}>{content}</p>
      )}
      {isOpen &&
        (isComposite(value) ? <Members value={value} /> : <p className={styles.value}>{String(value)}</p>)}
    </li>
  );
}

function isComposite(value: unknown): value is object {
  return typeof value === 'object' && value !== null;
}

/** Returns the first texts in a value, without going through all of it. */
function summarize(value: unknown): string {
  let summary = '';
  for (const text of textsIn(value)) {
    summary += summary && text ? ` · ${text}` : text;
    if (summary.length >= SUMMARY_LENGTH) break;
  }
  return summary.slice(0, SUMMARY_LENGTH);
}

function* textsIn(value: unknown, depth = 0): Generator<string> {
  if (!isComposite(value)) yield String(value).slice(0, SUMMARY_LENGTH);
  else if (depth < MAX_DEPTH)
    for (const key in value) yield* textsIn(value[key as keyof typeof value], depth + 1);
}

import { useAtomValue } from 'jotai';
import { useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { composers } from '#renderer/features/composer/composer.ts';
import styles from './approval-card.module.css';
import { ApprovalCard } from './approval-card.tsx';
import { approvalFocusRequestAtom, viewedApprovalsAtom } from './approval-registry.ts';

/** Shows the conversation's first request for approval in place of the question field. */
export function ApprovalPrompt({ conversationId }: { conversationId: string }) {
  const { t } = useTranslation('chat');
  const requests = useAtomValue(viewedApprovalsAtom);
  const focusRequest = useAtomValue(approvalFocusRequestAtom);
  const ref = useRef<HTMLDivElement>(null);
  const [first] = requests;
  const firstId = first && `${first.source}:${first.id}`;

  // Focuses the frame and not a button, so that a key typed for the question field doesn't decide.
  useLayoutEffect(() => {
    const { activeElement } = document;
    const isFree = !activeElement || activeElement === document.body;
    const isInComposer = ref.current?.parentElement?.contains(activeElement);
    if (firstId && (isFree || isInComposer)) ref.current?.focus();
  }, [firstId]);

  useLayoutEffect(() => {
    if (focusRequest?.conversationId === conversationId) ref.current?.focus();
  }, [focusRequest, conversationId]);

  // After the last decision, the question field gets the focus back.
  useLayoutEffect(() => {
    const frame = ref.current;
    return () => {
      if (frame?.contains(document.activeElement)) composers.chatWindow.requestFocus();
    };
  }, []);

  if (!first) return null;
  const total = requests.length;
  const position = { label: `1/${total}`, title: t('approval.queue', { index: 1, total }) };
  return (
    <div ref={ref} tabIndex={-1} className={styles.frame}>
      <ApprovalCard key={firstId} request={first} position={total > 1 ? position : undefined} />
    </div>
  );
}

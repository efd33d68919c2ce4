import { useAtomValue } from 'jotai';
import { ChevronUp, NotebookPen } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { activeCanvasIdAtom, showCanvasPanel } from '#renderer/features/canvas/canvases.ts';
import { openCanvases } from '#renderer/features/canvas/open-canvases.ts';
import { useGetConversations } from '#renderer/features/chat/conversations/conversation-api.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { relativeTime } from '#renderer/shared/time/relative-time.ts';
import { useMinuteTicker } from '#renderer/shared/time/use-minute-ticker.ts';
import styles from './canvas-list-section.module.css';

/** The project's canvases, those that changed last at the top. It opens as long as one of them is on view. */
export function CanvasListSection() {
  const { t } = useTranslation();
  const now = useMinuteTicker();
  const activeCanvasId = useAtomValue(activeCanvasIdAtom);
  const { data } = useGetConversations({ projectId: useAtomValue(projectIdAtom) });
  const [isExpanded, setIsExpanded] = useState(activeCanvasId !== null);
  useEffect(() => setIsExpanded(activeCanvasId !== null), [activeCanvasId]);

  const canvases = (data?.conversations ?? [])
    .flatMap(({ id, canvases }) => canvases.map((canvas) => ({ ...canvas, conversationId: `${id}` })))
    .sort((a, b) => timeOf(b.updated_at) - timeOf(a.updated_at));
  if (canvases.length === 0) return null;

  const open = ({ conversationId, canvas_id: canvasId, title }: (typeof canvases)[number]) => {
    pageStore.set(viewingChatIdAtom, conversationId);
    showCanvasPanel({ canvasId, conversationId, title });
    openCanvases()?.loadCanvas({ canvasId, conversationId });
  };
  return (
    <section className={styles.section} aria-label={t('canvas.sectionTitle')}>
      <button
        type="button"
        className={styles.heading}
        aria-expanded={isExpanded}
        onClick={() => setIsExpanded(!isExpanded)}
      >
        {t('canvas.sectionTitle')}
        <ChevronUp size={14} aria-hidden="true" />
      </button>
      {isExpanded && (
        <ul className={styles.list}>
          {canvases.map((canvas) => {
            const age = relativeTime(canvas.updated_at, now);
            return (
              <li key={canvas.canvas_id}>
                <button
                  type="button"
                  className={styles.canvas}
                  aria-current={canvas.canvas_id === activeCanvasId || undefined}
                  onMouseDown={(event) => event.preventDefault()}
                  onClick={() => open(canvas)}
                >
                  <NotebookPen size={16} aria-hidden="true" />
                  <span>{canvas.title || t('canvas.sectionTitle')}</span>
                  {age && <time>{t(`canvas.updatedTime.${age.unit}`, { count: age.count })}</time>}
                </button>
              </li>
            );
          })}
        </ul>
      )}
    </section>
  );
}

function timeOf(time: string): number {
  return Date.parse(time) || 0;
}

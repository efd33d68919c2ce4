import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ShownActivity } from './activity-entries.ts';
import styles from './activity-feed.module.css';
import { ToolResponse } from './response/tool-response.tsx';
import { doneLabel, toolIcon, toolLabel } from './tool-names.ts';
import { useElapsedSeconds } from './use-elapsed-seconds.ts';

interface CallRowProps {
  call: ShownActivity;
  /** Whether the row is in a group, whose heading already names the tool. */
  isInGroup?: boolean;
}

/** A tool call, which opens to show the response. */
export function CallRow({ call, isInGroup = false }: CallRowProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity' });
  const [isOpen, setIsOpen] = useState(false);
  const { tool, phase, status, detail, startedAt, duration_ms, response } = call;
  const Icon = toolIcon(tool);
  const elapsed = useElapsedSeconds(status === 'running' ? startedAt : undefined);
  const isLongCommand = elapsed > 0 && tool === 'exec_command';
  const name = phase && status === 'completed' && !isInGroup ? doneLabel(phase) : toolLabel(tool);
  const label = isLongCommand ? t('shellRunning', { seconds: elapsed }) : name;
  const hasFallenShort = status === 'failed' || status === 'canceled';
  const trouble = hasFallenShort ? t(`status.${status}`) : undefined;
  const duration = useCallDuration(elapsed > 0 && !isLongCommand ? elapsed * 1000 : duration_ms);
  // In a group, the status is shown after the detail and not with the name.
  const heading = trouble && !isInGroup ? t('toolRow', { label, status: trouble }) : label;
  const end = [isInGroup && trouble, duration].filter(Boolean).join(' · ');
  return (
    <li>
      <div className={styles.row} data-status={status} data-ui="chat.activity.call">
        {!isInGroup && <Icon size={14} strokeWidth={1.75} aria-hidden="true" />}
        <span className={styles.text} title={detail}>
          {!(isInGroup && detail) && `${heading} `}
          {detail && <em>{detail}</em>}
        </span>
        {end && !isOpen && <span className={styles.time}>{end}</span>}
        {response && (
          <button
            type="button"
            className={styles.open}
            aria-expanded={isOpen}
            onClick={() => setIsOpen(!isOpen)}
          >
            {isOpen ? t('response.close') : t('response.open')}
          </button>
        )}
      </div>
      {isOpen && response && <ToolResponse key={response.id} {...response} />}
    </li>
  );
}

/** The duration in seconds, with one decimal below ten seconds. */
function useCallDuration(ms: number | undefined): string | undefined {
  const { t } = useTranslation('chat', { keyPrefix: 'activity' });
  if (ms === undefined) return undefined;
  if (ms < 100) return t('toolDurationUnderTenth');
  return t('toolDuration', { seconds: Number((ms / 1000).toFixed(ms < 10_000 ? 1 : 0)) });
}

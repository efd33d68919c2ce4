import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { StateLabel } from '#renderer/shared/components/feedback/state-label.tsx';
import { relativeTime } from '#renderer/shared/time/relative-time.ts';
import { useMinuteTicker } from '#renderer/shared/time/use-minute-ticker.ts';
import type { CanvasVersion } from '#shared/service-api/canvases.ts';
import type { useCanvasVersions } from './use-canvas-versions.ts';
import styles from './version-history.module.css';

interface Props {
  list: ReturnType<typeof useCanvasVersions>;
  selected: number | null;
  onSelect(version: number): void;
}

export function VersionList({ list, selected, onSelect }: Props) {
  const { t } = useTranslation();
  const { versions, currentVersion, isLoading, isError, isFetching, hasNextPage, fetchNextPage } = list;
  const now = useMinuteTicker();
  const version = currentVersion ?? '-';
  return (
    <nav
      className={styles.list}
      aria-label={t('canvas.versionHistory')}
      data-ui="canvas-version-history.sidebar"
    >
      <p>{t('canvas.versionCurrent', { version })}</p>
      {isLoading && <p role="status">{t('canvas.versionLoading')}</p>}
      {isError && <p role="alert">{t('canvas.versionLoadFailed')}</p>}
      {list.isSuccess && versions.length === 0 && <p>{t('canvas.versionEmpty')}</p>}
      {hasNextPage && (
        <Button
          size="small"
          wide
          disabled={isFetching}
          data-ui="canvas-version-history.load-more"
          onClick={() => void fetchNextPage()}
        >
          {t('canvas.historyMore')}
        </Button>
      )}
      <ul data-ui="canvas-version-history.version-list">
        {versions.map((record) => (
          <li key={record.version}>
            <VersionListItem
              {...{ record, now }}
              isCurrent={record.version === currentVersion}
              isSelected={record.version === selected}
              onSelect={() => onSelect(record.version)}
            />
          </li>
        ))}
      </ul>
    </nav>
  );
}

interface ItemProps {
  record: CanvasVersion;
  now: number;
  isCurrent: boolean;
  isSelected: boolean;
  onSelect(): void;
}

function VersionListItem({ record, now, isCurrent, isSelected, onSelect }: ItemProps) {
  const { t } = useTranslation();
  const { version, source, created_at, char_count: count, title, restored_from } = record;
  const age = relativeTime(created_at, now);
  return (
    <button
      type="button"
      aria-current={isSelected || undefined}
      className={styles.item}
      data-ui="canvas-version-list-item.root"
      onClick={onSelect}
    >
      <span className={styles.first}>
        <strong>v{version}</strong>
        {isCurrent && <StateLabel tone="busy">{t('canvas.versionCurrentBadge')}</StateLabel>}
        {age && <time>{t(`canvas.updatedTime.${age.unit}`, { count: age.count })}</time>}
      </span>
      <span>{`${t(`canvas.versionSource.${source ?? 'ai'}`)} · ${t('canvas.versionCharCount', { count })}`}</span>
      <span className={styles.title}>{title}</span>
      {restored_from && <span>{t('canvas.versionRestoredFrom', { version: restored_from })}</span>}
    </button>
  );
}

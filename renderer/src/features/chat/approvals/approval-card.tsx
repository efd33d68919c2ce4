import { useTranslation } from 'react-i18next';
import { useIsSettled } from '#renderer/shared/use-is-settled.ts';
import styles from './approval-card.module.css';
import { ApprovalKindIcon } from './approval-kind-icon.tsx';
import { type ApprovalDetail, type ApprovalRequest, answerApproval } from './approval-registry.ts';

interface ApprovalCardProps {
  request: ApprovalRequest;
  /** The position of the request among those that wait. */
  position?: { label: string; title: string };
}

/** Shows a request for approval. It stays until the request's source removes it. */
export function ApprovalCard({ request, position }: ApprovalCardProps) {
  const { kind, title, description, details = [], content, options } = request;
  const isSettled = useIsSettled();
  const answer = (optionId: string) => {
    if (isSettled()) void answerApproval(request, optionId);
  };
  const isStrong = kind === 'write' || kind === 'upload';
  return (
    <fieldset aria-label={title} className={`${styles.card} ${isStrong ? styles.strong : ''}`}>
      <div className={styles.head}>
        <ApprovalKindIcon kind={kind} />
        <strong>{title}</strong>
        {position && (
          <span className={styles.position} title={position.title}>
            {position.label}
          </span>
        )}
        {description && <p>{description}</p>}
      </div>
      {details.length > 0 && (
        <dl className={styles.details}>
          {details.map((detail) => (
            <Detail key={detail.label} {...detail} />
          ))}
        </dl>
      )}
      {content && <div className={styles.content}>{content}</div>}
      <div className={styles.options}>
        {options.map(({ id, label, tone }) => (
          <button
            key={id}
            type="button"
            className={`${styles.option} ${styles[tone]}`}
            onClick={() => answer(id)}
          >
            {label}
          </button>
        ))}
      </div>
    </fieldset>
  );
}

function Detail({ label, value, wrap = false, mono = true, collapsed = false }: ApprovalDetail) {
  const { t } = useTranslation('chat');
  const text = (
    <span
      title={value}
      className={`${styles.value} ${wrap ? styles.wrapped : ''} ${mono ? styles.mono : ''}`}
    >
      {value}
    </span>
  );
  return (
    <>
      <dt>{label}</dt>
      <dd>
        {collapsed ? (
          <details>
            <summary>{t('approval.showAll', { count: value.split('\n').length })}</summary>
            {text}
          </details>
        ) : (
          text
        )}
      </dd>
    </>
  );
}

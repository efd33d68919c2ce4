import { RotateCw } from 'lucide-react';
import { type FormEvent, useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { AlertIcon } from '#renderer/shared/components/icons/alert-icon.tsx';
import { normalizePreviewUrl, splitPreviewKey, withPreviewKey } from '#shared/code/preview-address.ts';
import styles from './preview-panel.module.css';
import { type Destination, PreviewScreen } from './preview-screen.tsx';
import { SiteQuestion } from './site-question.tsx';

/** A page that the agent asks to show. The number distinguishes two requests for the same address. */
export interface PreviewRequest {
  url: string;
  seq: number;
}

interface PreviewPanelProps {
  projectPath: string;
  /** The page is reloaded when this changes. */
  reloadKey: number;
  request: PreviewRequest | undefined;
}

/** Shows a page of the folder or of a local server, with a field for its address. */
export function PreviewPanel({ projectPath, reloadKey, request }: PreviewPanelProps) {
  const { t } = useTranslation(['code', 'viewers']);
  const [typed, setTyped] = useState('');
  const [destination, setDestination] = useState<Destination>();
  const [trouble, setTrouble] = useState<string>();
  const [reloads, setReloads] = useState(0);

  const latestCall = useRef(0);

  const goTo = useCallback(
    async (text: string) => {
      latestCall.current++;
      const call = latestCall.current;
      // Starts the server for the folder's pages if it isn't running yet.
      const own = await window.torvan.code.previewStatic(projectPath);
      if (call !== latestCall.current) return;
      const { address: base, key } = splitPreviewKey(own.ok ? own.data : '');
      const url = normalizePreviewUrl(text, base);
      if (url) {
        setTyped(url);
        setDestination({ url, address: key && url.startsWith(base) ? withPreviewKey(url, key) : url });
      }
      setTrouble(url ? undefined : url === null ? t('preview.localOnly') : own.ok ? undefined : own.error);
    },
    [projectPath, t],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once for each request, and first for the folder's start page.
  useEffect(() => void goTo(request?.url ?? ''), [request]);

  const handleNavigation = useCallback((url: string) => {
    setTyped(url);
    setTrouble(undefined);
  }, []);
  const handleFailure = useCallback(
    (description: string) => setTrouble(`${t('viewers:linkOpenFailed')} (${description})`),
    [t],
  );
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void goTo(typed);
  };
  return (
    <div className={styles.panel}>
      <form className={styles.address} onSubmit={submit}>
        <input
          className={styles.input}
          aria-label={t('preview.title')}
          placeholder={t('preview.placeholder')}
          spellCheck={false}
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
          onFocus={(event) => event.target.select()}
        />
        <IconButton type="submit" label={t('preview.reload')} icon={<RotateCw size={16} />} />
      </form>
      {trouble && (
        <p role="alert" className={styles.trouble}>
          <AlertIcon size={14} />
          {trouble}
        </p>
      )}
      <SiteQuestion onAllowed={() => setReloads((count) => count + 1)} />
      {destination && (
        <div className={styles.screen} data-covered={trouble ? '' : undefined}>
          <PreviewScreen
            destination={destination}
            reloadKey={reloadKey + reloads}
            onNavigate={handleNavigation}
            onFailure={handleFailure}
          />
        </div>
      )}
    </div>
  );
}

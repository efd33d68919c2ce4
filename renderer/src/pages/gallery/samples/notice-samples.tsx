/*
 * Shows what tells the user something in passing: tooltips, a popover, toasts, state labels and a
 * progress bar. The toasts are only requested here, through sonner's global `toast`, and appear
 * where the page has mounted its toaster.
 */
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { ProgressBar } from '#renderer/shared/components/feedback/progress-bar.tsx';
import { StateLabel } from '#renderer/shared/components/feedback/state-label.tsx';
import { Popover } from '#renderer/shared/components/popover/popover.tsx';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import { Sample, Section } from './sample.tsx';

export function NoticeSamples() {
  // `errors` comes first and is thus the default namespace, so `folderAccessError` needs no prefix
  // but `common:fileTree.loading` does.
  const { t } = useTranslation(['errors', 'common', 'settings', 'admin']);
  const [isOpen, setIsOpen] = useState(false);
  // Joins the popover to its button: the same ref is given to both, so the popover knows which
  // element opened it.
  const triggerRef = useRef<HTMLButtonElement>(null);
  // The popover's button toggles, whereas `onClose` only ever closes. In the progress sample 42 is
  // passed twice, to the bar and to its label, and both have to be changed together.
  return (
    <Section title="Notices">
      <Sample name="tooltip">
        <Tooltip content="~/Documents/계약/2026">
          <Button>note</Button>
        </Tooltip>
        <Tooltip interactive placement="right" content={t('folderPermissionDeniedDescription')}>
          <Button>card</Button>
        </Tooltip>
      </Sample>
      <Sample name="popover">
        <Button ref={triggerRef} aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
          panel
        </Button>
        <Popover
          open={isOpen}
          onClose={() => setIsOpen(false)}
          triggerRef={triggerRef}
          label={t('admin:role')}
        >
          <Button variant="ghost">{t('admin:roleAdmin')}</Button>
          <Button variant="ghost">{t('admin:roleMember')}</Button>
        </Popover>
      </Sample>
      <Sample name="toast">
        <Button onClick={() => toast.success(t('admin:memberRemoved'))}>success</Button>
        <Button onClick={() => toast.error(t('folderAccessError'))}>error</Button>
        <Button onClick={() => toast.loading(t('common:fileTree.loading'))}>loading</Button>
      </Sample>
      <Sample name="state">
        {(['neutral', 'good', 'bad', 'late', 'busy'] as const).map((tone) => (
          <StateLabel key={tone} tone={tone}>
            {tone}
          </StateLabel>
        ))}
      </Sample>
      <Sample name="progress">
        <div style={{ width: 240 }}>
          <ProgressBar percent={42} label={t('settings:downloadingProgress', { percent: 42 })} />
        </div>
      </Sample>
    </Section>
  );
}

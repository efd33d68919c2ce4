import { useAtomValue } from 'jotai';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { composers } from '#renderer/features/composer/composer.ts';
import { hasActiveProjectAtom } from '#renderer/features/project/project.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Dialog } from '#renderer/shared/components/dialogs/dialog.tsx';
import { MediaFrame } from '#renderer/shared/components/media-frame.tsx';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { keepLocally, readLocally } from '#renderer/shared/storage/keep-locally.ts';
import styles from './onboarding-guide-dialog.module.css';
import { onboardingSteps } from './steps.ts';

const DONE_KEY = 'onboarded';

/** Tells newcomers what the application does, once their first folder is open. */
export function OnboardingGuideDialog() {
  const { t } = useTranslation(['project', 'common']);
  const hasProject = useAtomValue(hasActiveProjectAtom);
  const [isOnboarding, setIsOnboarding] = useState(() => readLocally(DONE_KEY) !== 'true');
  const [index, setIndex] = useState(0);
  const steps = onboardingSteps();
  const step = steps[index];
  if (!step) return null;

  const isLast = index === steps.length - 1;
  const finish = () => {
    setIsOnboarding(false);
    keepLocally(DONE_KEY, 'true');
    // What led here has gone meanwhile; the first question comes next.
    composers.home.requestFocus();
  };
  const title = t(`onboarding.${step.key}.title`);
  const addressOf = (file?: string) => file && `${buildSettings.assetsBaseUrl}/onboarding/${file}`;
  return (
    <Dialog
      open={isOnboarding && hasProject}
      onOpenChange={finish}
      dismissable={false}
      closeIcon="always"
      className={styles.dialog}
      title={title}
      description={t(`onboarding.${step.key}.description`)}
      footer={
        <>
          <PageDots count={steps.length} current={index} />
          <Button disabled={index === 0} onClick={() => setIndex(index - 1)}>
            {t('common:previous')}
          </Button>
          <Button variant="primary" onClick={isLast ? finish : () => setIndex(index + 1)}>
            {t(isLast ? 'common:close' : 'common:next')}
          </Button>
        </>
      }
    >
      <MediaFrame
        image={addressOf(step.image)}
        alt={title}
        video={addressOf(step.video)}
        playback={{ muted: true, loop: true }}
      >
        <step.Picture />
      </MediaFrame>
    </Dialog>
  );
}

function PageDots({ count, current }: { count: number; current: number }) {
  return (
    <span className={styles.dots} role="img" aria-label={`${current + 1} / ${count}`}>
      {Array.from({ length: count }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the dots are nothing but their place.
        <i key={index} data-current={index === current || undefined} />
      ))}
    </span>
  );
}

/*
 * Asks the updater about new versions and holds the last result for the settings. Mounting and the
 * button run the same check, but only the button hands in tellOutcome, which reports the result or
 * opens the update prompt.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import type { UpdateCheckResult } from '#shared/ipc/namespaces/updater.ts';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('SETTINGS');

/** What is known of this version and the next. Asks at once, and only failures speak up then. */
export function useUpdateCheck() {
  const { t } = useTranslation('settings');
  const [update, setUpdate] = useState<UpdateCheckResult>();
  const [isChecking, setIsChecking] = useState(false);

  const check = async (tell?: (result: UpdateCheckResult) => void | Promise<void>) => {
    setIsChecking(true);
    try {
      // Trouble comes in three forms: an answer that is not ok keeps the former result, a throw
      // clears it, and an ok answer may still carry an error inside its data, which only tell
      // speaks of.
      const answer = await window.torvan.updater.checkForUpdates();
      if (answer.ok) {
        setUpdate(answer.data);
        // Awaited within the try, so a failing update prompt is caught below, and the button keeps
        // loading until the prompt call settles.
        await tell?.(answer.data);
      } else {
        toast.error(t('updateError'));
      }
    } catch (error) {
      log.error('업데이트 확인 실패:', error);
      setUpdate(undefined);
      toast.error(t('updateCheckFailed'));
    }
    setIsChecking(false);
  };

  const tellOutcome = async ({ error, updateAvailable, latestVersion }: UpdateCheckResult) => {
    if (error) toast.error(t('updateCheckFailed'));
    else if (updateAvailable && latestVersion)
      await window.torvan.updater.checkAndShowUpdateIfNeeded({ ignoreVersionCheck: true });
    else toast.success(t('noUpdateAvailable'));
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once each time the settings are shown.
  useEffect(() => void check(), []);

  return { update, isChecking, checkForUpdates: () => void check(tellOutcome) };
}

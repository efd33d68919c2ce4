import { useAtom, useAtomValue } from 'jotai';
import { Eye, EyeOff } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import buttonStyles from '#renderer/shared/components/controls/icon-button.module.css';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import { isViewSharedAtom, viewedDocumentAtom } from './viewed-document.ts';

/** Says which document "this document" means, and whether questions say so. */
export function ViewedDocumentSwitch() {
  const { t } = useTranslation('chat');
  const [isOn, setIsOn] = useAtom(isViewSharedAtom);
  const viewed = useAtomValue(viewedDocumentAtom);
  if (!viewed) return null;
  const label = t('viewerOpenedPanelLabel', { title: viewed.name });
  const Icon = isOn ? Eye : EyeOff;
  return (
    <Tooltip content={`${label}\n${t(isOn ? 'viewerOpenedPanelOnTooltip' : 'viewerOpenedPanelOffTooltip')}`}>
      <button
        type="button"
        aria-label={label}
        aria-pressed={isOn}
        className={buttonStyles.button}
        onClick={() => setIsOn(!isOn)}
      >
        <Icon size={16} aria-hidden="true" />
      </button>
    </Tooltip>
  );
}

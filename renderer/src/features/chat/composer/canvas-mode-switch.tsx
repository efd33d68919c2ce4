/*
 * A toggle whose state is held in the composer: a click asks for the opposite of the value last
 * rendered, and the changed atom redraws the button. The controller reads the request on sending
 * and takes it back once the question is accepted, so it covers one answer.
 */
import { useAtomValue } from 'jotai';
import { NotebookPen } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { type ComposerKey, composers } from '#renderer/features/composer/composer.ts';
import buttonStyles from '#renderer/shared/components/controls/icon-button.module.css';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';

/** Has the next answer written into a canvas. */
export function CanvasModeSwitch({ contextKey }: { contextKey: ComposerKey }) {
  const { t } = useTranslation('chat');
  const composer = composers[contextKey];
  const isOn = useAtomValue(composer.isCanvasRequestedAtom);
  return (
    <Tooltip content={t('canvasMode.description')}>
      <button
        type="button"
        aria-label={t('canvasMode.label')}
        aria-pressed={isOn}
        className={buttonStyles.button}
        onClick={() => composer.requestCanvas(!isOn)}
      >
        <NotebookPen size={16} aria-hidden="true" />
      </button>
    </Tooltip>
  );
}

import { useAtom } from 'jotai';
import { Code, MessageSquare } from 'lucide-react';
import { use } from 'react';
import { useTranslation } from 'react-i18next';
import { workspaceModeAtom } from '#renderer/features/layout/workspace-mode.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import styles from './workspace-modes.module.css';
import { AvailableModesContext } from './workspace-modes.tsx';

const icons = { chat: MessageSquare, code: Code };

/** Changes between the modes, where there is more than one. */
export function WorkspaceModeToggle() {
  const { t } = useTranslation('code');
  const [current, setMode] = useAtom(workspaceModeAtom);
  const modes = use(AvailableModesContext);
  if (modes.length < 2) return null;
  return (
    <div className={styles.toggle}>
      {modes.map((mode) => {
        const Icon = icons[mode];
        return (
          <IconButton
            key={mode}
            aria-pressed={mode === current}
            label={t(`mode.${mode}`)}
            icon={<Icon size={16} />}
            onClick={() => setMode(mode)}
          />
        );
      })}
    </div>
  );
}

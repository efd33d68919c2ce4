/*
 * Shows the name of the open project as a button and opens the list of projects in a popover
 * beneath it. Whether it is open and whether a project is being created are kept here, because the
 * button, the popover and the panel all depend on them.
 */
import { useAtomValue } from 'jotai';
import { ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { projectNameAtom } from '#renderer/features/project/project.ts';
import { Popover } from '#renderer/shared/components/popover/popover.tsx';
import styles from './project-dropdown.module.css';
import { ProjectDropdownPanel } from './project-dropdown-panel.tsx';

/** Names the open project and leads to the others. */
export function ProjectDropdown() {
  const { t } = useTranslation('project');
  const buttonRef = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  // Set by the confirmation form through the panel. While true, the button is disabled and the
  // popover's own requests to close are ignored; the panel's onClose goes straight to close.
  const [isBusy, setIsBusy] = useState(false);
  const name = useAtomValue(projectNameAtom);
  const close = () => setIsOpen(false);
  return (
    <>
      <button
        ref={buttonRef}
        type="button"
        data-ui="project-dropdown.button"
        className={styles.button}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        disabled={isBusy}
        onClick={() => setIsOpen(!isOpen)}
      >
        <span>{name}</span>
        <ChevronDown size={12} aria-hidden="true" />
      </button>
      <Popover
        open={isOpen}
        onClose={() => isBusy || close()}
        triggerRef={buttonRef}
        align="end"
        label={t('integrated.title')}
      >
        <ProjectDropdownPanel onClose={close} onBusyChange={setIsBusy} />
      </Popover>
    </>
  );
}

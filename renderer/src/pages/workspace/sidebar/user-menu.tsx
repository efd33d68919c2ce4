import { ChevronsUpDown, ExternalLink } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { openSettings } from '#renderer/features/layout/is-settings-open.ts';
import { useAuth } from '#renderer/shared/account/use-auth.ts';
import { Menu, type MenuItem } from '#renderer/shared/components/menu/menu.tsx';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { openExternalLink } from '#renderer/shared/links/open-external-link.ts';
import type { LanguageCode } from '#shared/i18n/language.ts';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { introductionAddress } from '#shared/settings/introduction-address.ts';
import styles from './sidebar.module.css';

export function UserMenu() {
  const { t, i18n } = useTranslation(['common', 'settings']);
  const { user, logout } = useAuth();
  const buttonRef = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const name = user?.username || t('user');
  const language = normalizeLanguage(i18n.language);

  const items: MenuItem[] = [
    {
      type: 'item',
      key: 'settings',
      label: t('settings'),
      onSelect: openSettings,
    },
    {
      type: 'item',
      key: 'contact',
      label: (
        <>
          {t('settings:contactUs')}
          <ExternalLink size={14} className={styles.external} aria-hidden="true" />
        </>
      ),
      onSelect: () => void openExternalLink(buildSettings.customerChatUrl),
    },
    {
      type: 'item',
      key: 'help',
      label: t('help'),
      onSelect: () => void openExternalLink(introductionAddress(buildSettings, language)),
    },
    {
      type: 'item',
      key: 'feedback',
      label: t('feedback'),
      onSelect: () => void openExternalLink(feedbackAddress(buildSettings, language, user?.email)),
    },
    { type: 'item', key: 'logout', label: t('logout'), onSelect: logout },
  ];
  return (
    <>
      <button
        ref={buttonRef}
        type="button"
        data-ui="user-menu.button"
        className={styles.account}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <span className={styles.avatar} aria-hidden="true">
          {[...name][0]}
        </span>
        <span className={styles.person}>
          {name}
          {user && <small>{user.email}</small>}
        </span>
        <ChevronsUpDown size={16} aria-hidden="true" />
      </button>
      {isOpen && (
        <Menu
          open
          onClose={() => setIsOpen(false)}
          items={items}
          anchor={buttonRef.current?.getBoundingClientRect() ?? { x: 0, y: 0 }}
          side="top"
          triggerRef={buttonRef}
          label={name}
          className={styles.accountMenu}
        />
      )}
    </>
  );
}

/** The form knows already what the page can tell. */
function feedbackAddress(
  { feedbackFormUrls }: Pick<BuildSettings, 'feedbackFormUrls'>,
  language: LanguageCode,
  email = '',
): string {
  const system = window.platform === 'darwin' ? 'macOS' : 'Windows';
  const values = `prefill_OS=${encodeURIComponent(system)}&prefill_Email=${encodeURIComponent(email)}`;
  return `${feedbackFormUrls[language]}?${values}`;
}

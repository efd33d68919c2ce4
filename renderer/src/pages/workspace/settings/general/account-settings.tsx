import { type FormEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { useAuth } from '#renderer/shared/account/use-auth.ts';
import { isGoogleOnlyAccountError, userApi } from '#renderer/shared/account/user-api.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { ConfirmDialog } from '#renderer/shared/components/dialogs/confirm-dialog.tsx';
import { useDismissableLayer } from '#renderer/shared/layers/use-dismissable-layer.ts';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { SettingsEntry, SettingsSection } from '../settings-section.tsx';
import styles from './account-settings.module.css';

const log = areaLog('SETTINGS');

export function AccountSettings() {
  const { t } = useTranslation('settings');
  const { logout } = useAuth();
  return (
    <SettingsSection title={t('account')}>
      <Name />
      <Password />
      <SettingsEntry label={t('logout')}>
        <Button size="small" className={styles.logout} onClick={logout}>
          {t('logout')}
        </Button>
      </SettingsEntry>
    </SettingsSection>
  );
}

function Name() {
  const { t } = useTranslation('settings');
  const username = useAuth().user?.username;
  const [isEditing, setIsEditing] = useState(false);
  if (isEditing) return <NameForm username={username ?? ''} onClose={() => setIsEditing(false)} />;
  return (
    <SettingsEntry label={t('name')}>
      <span className={styles.name}>{username || '-'}</span>
      <Button size="small" onClick={() => setIsEditing(true)}>
        {t('edit')}
      </Button>
    </SettingsEntry>
  );
}

function NameForm({ username, onClose }: { username: string; onClose: () => void }) {
  const { t } = useTranslation('settings');
  const { mutateAsync: updateMe, isPending } = userApi.useUpdateMe();
  const [typed, setTyped] = useState(username);
  const name = typed.trim();
  const formRef = useRef<HTMLFormElement>(null);
  // Escape leaves the field, and only then the settings.
  useDismissableLayer({
    open: true,
    layerRef: formRef,
    closeOnEscape: !isPending,
    closeOnOutsideClick: false,
    onDismiss: onClose,
  });

  const save = (event: FormEvent) => {
    event.preventDefault();
    if (!name || isPending) return;
    // The form may be gone by then, and its user hears of the outcome all the same.
    updateMe({ username: name }, { onSuccess: onClose }).then(
      () => toast.success(t('nameChangeSuccess')),
      (error) => {
        log.error('사용자 이름 변경 실패:', error);
        toast.error(t('nameChangeFailed'));
      },
    );
  };
  return (
    <SettingsEntry label={t('name')}>
      <form ref={formRef} className={styles.form} onSubmit={save}>
        <TextField
          label={t('name')}
          labelHidden
          autoFocus
          placeholder={t('namePlaceholder')}
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
        />
        <Button type="submit" disabled={!name} loading={isPending}>
          {t('save')}
        </Button>
        <Button disabled={isPending} onClick={onClose}>
          {t('cancel')}
        </Button>
      </form>
    </SettingsEntry>
  );
}

function Password() {
  const { t, i18n } = useTranslation('settings');
  const email = useAuth().user?.email;
  const [isRequesting, setIsRequesting] = useState(false);
  const [isAsking, setAsking] = useState(false);

  const requestMail = async () => {
    if (!email || isRequesting) return;
    setIsRequesting(true);
    try {
      const language = normalizeLanguage(i18n.language);
      await userApi.requestResetPassword({ email, language, redirect_url: 'reset-password' });
      toast.success(t('resetPasswordSuccess'));
    } catch (error) {
      if (isGoogleOnlyAccountError(error)) {
        toast.error(t('resetPasswordGoogleOnly'));
      } else {
        log.error('비밀번호 재설정 메일 요청 실패:', error);
        toast.error(t('resetPasswordFailed'));
      }
    }
    setIsRequesting(false);
  };
  return (
    <SettingsEntry label={t('password')}>
      <Button
        size="small"
        loading={isRequesting}
        onClick={() => (email ? setAsking(true) : toast.error(t('emailNotFound')))}
      >
        {t('changePassword')}
      </Button>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        title={t('resetPasswordConfirmTitle')}
        description={t('resetPasswordConfirmDescription', { email })}
        confirmButtonText={t('resetPasswordSend')}
        cancelButtonText={t('cancel')}
        onConfirm={() => void requestMail()}
      />
    </SettingsEntry>
  );
}

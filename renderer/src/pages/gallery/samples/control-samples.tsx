/*
 * Lays out the shared buttons, fields, switches, checkboxes and select in their variants and
 * states, each group as a captioned sample within one section. Labels come from the translations,
 * so a change of language shows how the controls cope with longer or shorter words. Only the
 * switches and the select are driven by state here; the other inputs get at most a default value.
 */
import { FolderOpen, RefreshCw, Settings } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { Checkbox } from '#renderer/shared/components/controls/checkbox.tsx';
import { CompactSelect } from '#renderer/shared/components/controls/compact-select.tsx';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { Switch } from '#renderer/shared/components/controls/switch.tsx';
import { TextArea } from '#renderer/shared/components/controls/text-area.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { Sample, Section } from './sample.tsx';

/**
 * The literal types that `as const` keeps let each entry be passed as a Button variant. The list
 * serves three samples, so a variant added here appears in the small, regular, disabled and
 * loading rows alike.
 */
const variants = ['primary', 'secondary', 'ghost', 'danger'] as const;

export function ControlSamples() {
  // The first namespace is the default one: plain keys such as `confirm` are looked up in
  // `common`, while the others need their prefix, as in `auth:email`.
  const { t } = useTranslation(['common', 'auth', 'validation', 'admin', 'chat', 'scheduledJobs']);
  // Must hold one of the values in `roles` below, for the select shows the option whose value
  // matches.
  const [role, setRole] = useState('member');
  // Shared by all three switches, so that on and off are seen at once. The second shows the
  // inverse and turns back what it reports: while this is true it is off, a click reports true,
  // and `!true` sets this to false, which turns the first off and the second on.
  const [isOn, setIsOn] = useState(true);
  // Built on each render, so the labels follow the current language while the values stay fixed.
  const roles = [
    { value: 'admin', label: t('admin:roleAdmin') },
    { value: 'member', label: t('admin:roleMember') },
  ];
  // The last button of each size names no variant and so shows the component's default one,
  // together with an icon.
  return (
    <Section title="Controls">
      {(['regular', 'small'] as const).map((size) => (
        <Sample key={size} name={`button, ${size}`}>
          {variants.map((variant) => (
            <Button key={variant} size={size} variant={variant}>
              {t('confirm')}
            </Button>
          ))}
          <Button size={size}>
            <FolderOpen size={16} />
            {t('openFolder')}
          </Button>
        </Sample>
      ))}
      <Sample name="button, disabled">
        {variants.map((variant) => (
          <Button key={variant} variant={variant} disabled>
            {t('confirm')}
          </Button>
        ))}
      </Sample>
      <Sample name="button, loading">
        {variants.map((variant) => (
          <Button key={variant} variant={variant} loading>
            {t('confirm')}
          </Button>
        ))}
      </Sample>
      <Sample name="icon button">
        <IconButton label={t('refresh')} icon={<RefreshCw size={16} />} />
        <IconButton label={t('settings')} icon={<Settings size={16} />} aria-pressed />
        <IconButton label={t('openFolder')} icon={<FolderOpen size={16} />} disabled />
      </Sample>
      <Sample name="text field">
        <TextField label={t('auth:email')} defaultValue="mina@torvan.example" />
        <TextField label={t('auth:password')} type="password" revealable defaultValue="passphrase" />
        <TextField label={t('auth:name')} placeholder={t('auth:name')} disabled />
      </Sample>
      <Sample name="text field, notes">
        <TextField label={t('auth:email')} defaultValue="mina@" error={t('validation:email.email')} />
        <TextField
          label={t('auth:password')}
          placeholder={t('auth:password')}
          hint={t('validation:password.min', { min: 8 })}
        />
      </Sample>
      <Sample name="text area">
        <TextArea label={t('scheduledJobs:form.promptLabel')} rows={3} />
      </Sample>
      <Sample name="switch">
        <Switch aria-label={t('settings')} checked={isOn} onChange={setIsOn} />
        <Switch aria-label={t('settings')} checked={!isOn} onChange={(isOff) => setIsOn(!isOff)} />
        <Switch aria-label={t('settings')} checked disabled onChange={setIsOn} />
      </Sample>
      <Sample name="checkbox">
        <Checkbox defaultChecked>{t('admin:roleAdmin')}</Checkbox>
        <Checkbox>{t('admin:roleMember')}</Checkbox>
        <Checkbox disabled>{t('admin:roleOwner')}</Checkbox>
        <Checkbox disabled defaultChecked>
          {t('admin:roleOwner')}
        </Checkbox>
      </Sample>
      <Sample name="compact select">
        <CompactSelect ariaLabel={t('admin:role')} options={roles} value={role} onChange={setRole} />
      </Sample>
    </Section>
  );
}

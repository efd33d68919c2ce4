/*
 * Shows the type sizes, text colours and logos, under a header that switches language and dark
 * mode for the whole page. Sizes and colours are read from CSS custom properties whose names are
 * built from the lists here, so the samples follow the theme.
 */
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { LanguageSelector } from '#renderer/shared/components/controls/language-selector.tsx';
import { TorvanLogoIcon } from '#renderer/shared/components/icons/torvan-logo-icon.tsx';
import { TorvanMarkIcon } from '#renderer/shared/components/icons/torvan-mark-icon.tsx';
import { Row } from '#renderer/shared/components/layout/flex.tsx';
import { Sample, Section } from './sample.tsx';

/**
 * Each name completes a custom property: `heading` becomes `var(--text-heading)`. A name without
 * such a property would raise no error, but the sample would fall back to the inherited size.
 */
const sizes = ['heading', 'title', 'reading', 'frame', 'small', 'caption'] as const;
/**
 * Used likewise, `text-muted` giving `var(--color-text-muted)`.
 */
const colors = [
  'text',
  'text-muted',
  'text-faint',
  'accent-text',
  'danger-text',
  'success-text',
  'warning-text',
] as const;

/**
 * The dark mode button holds no state: it sends `toggle-dark-mode` to the window and leaves the
 * switch to whoever listens there.
 */
export function TypeSamples() {
  const { t } = useTranslation(['menu', 'errors']);
  return (
    <>
      <Row.Split.Center as="header" style={{ paddingBottom: 16 }}>
        <TorvanLogoIcon />
        <Row align="center">
          <LanguageSelector />
          <Button
            size="small"
            variant="ghost"
            onClick={() => window.dispatchEvent(new Event('toggle-dark-mode'))}
          >
            {t('darkMode')}
          </Button>
        </Row>
      </Row.Split.Center>
      <Section title="Type">
        {sizes.map((size) => (
          <Sample key={size} name={size}>
            <span style={{ fontSize: `var(--text-${size})`, lineHeight: 1.4 }}>
              {t('errors:folderPermissionDeniedDescription')}
            </span>
          </Sample>
        ))}
        <Sample name="colours">
          {colors.map((color) => (
            <span key={color} style={{ color: `var(--color-${color})` }}>
              {color}
            </span>
          ))}
        </Sample>
        <Sample name="logo">
          <TorvanLogoIcon width={200} height={54} />
          <TorvanMarkIcon size={44} />
          <TorvanMarkIcon />
          <TorvanMarkIcon size={16} />
        </Sample>
      </Section>
    </>
  );
}

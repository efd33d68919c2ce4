/*
 * Lays out the include and exclude rules as two titled pattern lists. It holds no state: patterns
 * and setters come from the caller's settings object, so the same component serves the application
 * and a project.
 */
import { useTranslation } from 'react-i18next';
import { Hint } from '../hint.tsx';
import { PatternListEditor, type PatternListEditorProps } from './pattern-list-editor.tsx';
import styles from './sync.module.css';
import type { FilePatterns } from './use-sync-settings.ts';

interface SyncRulesProps {
  settings: FilePatterns;
  /**
   * Passed in because its wording depends on the caller, whereas the hint for exclusion is the
   * same for both.
   */
  includeHint: string;
}

/** Which files count. */
export function SyncRules({ settings, includeHint }: SyncRulesProps) {
  const { t } = useTranslation('settings');
  return (
    <>
      <RuleList
        label={t('includeRules')}
        hint={includeHint}
        placeholder={t('includePatternsPlaceholder')}
        patterns={settings.includePatterns}
        onChange={settings.setIncludePatterns}
      />
      <RuleList
        label={t('excludeRules')}
        hint={t('excludeRulesHint')}
        placeholder={t('excludePatternsPlaceholder')}
        patterns={settings.excludePatterns}
        onChange={settings.setExcludePatterns}
      />
    </>
  );
}

/**
 * Takes out `hint` and hands the remaining props to the editor, which uses the label for
 * accessibility while the visible title is drawn here.
 */
function RuleList({ hint, ...editor }: PatternListEditorProps & { hint: string }) {
  return (
    <div className={styles.rules}>
      <div className={styles.title}>
        {editor.label}
        <Hint text={hint} />
      </div>
      <PatternListEditor {...editor} />
    </div>
  );
}

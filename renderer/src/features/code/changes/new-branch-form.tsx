import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { isDone } from '#renderer/shared/errors/ipc-failure.ts';
import styles from './changes.module.css';

export function NewBranchForm({ projectPath, onCreated }: { projectPath: string; onCreated(): void }) {
  const { t } = useTranslation('code', { keyPrefix: 'git' });
  const [name, setName] = useState('');
  const [isCreating, setIsCreating] = useState(false);
  const create = async (event: FormEvent) => {
    event.preventDefault();
    if (name.trim() === '' || isCreating) return;
    setIsCreating(true);
    const isCreated = isDone(await window.torvan.code.gitCreateBranch(projectPath, name.trim()));
    setIsCreating(false);
    if (isCreated) onCreated();
  };
  return (
    <form className={styles.newBranch} onSubmit={(event) => void create(event)}>
      <TextField
        label={t('branchPlaceholder')}
        labelHidden
        placeholder={t('branchPlaceholder')}
        autoFocus
        value={name}
        onChange={(event) => setName(event.target.value)}
      />
      <Button type="submit" size="small" disabled={name.trim() === ''} loading={isCreating}>
        {t('create')}
      </Button>
    </form>
  );
}

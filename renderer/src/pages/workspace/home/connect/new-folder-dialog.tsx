/*
 * Asks for the name and place of a new folder, has the main process create it and hands the
 * created path to the caller. Each opening sets the name back to the default and asks for the
 * default location. Submitting checks the name, then the location, and then creates; a failure
 * leaves the dialog open with the input as it was.
 */
import { type FormEvent, useEffect, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { Dialog } from '#renderer/shared/components/dialogs/dialog.tsx';
import styles from './new-folder-dialog.module.css';

// biome-ignore lint/suspicious/noControlCharactersInRegex: file systems refuse them.
const FORBIDDEN = /[<>:"/\\|?*\x00-\x1f]|\.$/;

interface NewFolderDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onFolderCreated: (path: string) => void;
}

export function NewFolderDialog({ open, onOpenChange, onFolderCreated }: NewFolderDialogProps) {
  const { t, i18n } = useTranslation(['content', 'common']);
  const formId = useId();
  const [name, setName] = useState('');
  // Empty until a location is known. Meanwhile the form shows a loading text and refuses to
  // submit.
  const [parentPath, setParentPath] = useState('');
  const [isSubmitting, setIsSubmitting] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: begins afresh with each opening, in its language.
  useEffect(() => {
    if (!open) return;
    // The default location arrives later. If the dialog has been closed or the language changed by
    // then, the cleanup has set this to false and the answer is dropped.
    let isCurrent = true;
    setName(t('mainContent.defaultNewFolderName'));
    setIsSubmitting(false);
    void window.torvan.project.getDefaultNewFolderParentPath().then((result) => {
      if (isCurrent && result.ok) setParentPath(result.data);
    });
    return () => {
      isCurrent = false;
    };
  }, [open, i18n.language]);

  const changeLocation = async () => {
    const result = await window.torvan.app.openNewFolderParentSelectDialog();
    // An answer without a path leaves the present location as it is.
    if (result.ok && result.data) setParentPath(result.data);
  };
  const create = async () => {
    setIsSubmitting(true);
    // The name goes out as typed, not trimmed. The main process has the last word on it.
    const result = await window.torvan.project.createNewFolderProject(parentPath, name);
    // Set back before the result is looked at, so a failed attempt can be repeated.
    setIsSubmitting(false);
    if (!result.ok) {
      // The main process's own message comes first; the general text fills in when that is empty.
      toast.error(result.error || t('mainContent.folderCreateFailed'));
      return;
    }
    // The dialog closes first, then the caller learns the path that the main process returned,
    // which need not be parent and name joined here.
    onOpenChange(false);
    onFolderCreated(result.data.folderPath);
  };
  const submit = (event: FormEvent) => {
    // Keeps the browser from submitting the form itself, which would load the page anew.
    event.preventDefault();
    // One fault is reported at a time, the name before the location. While a creation is running,
    // a further Enter does nothing, so the folder is not requested twice.
    const fault = checkNewFolderName(name);
    if (fault)
      toast.error(
        t(fault === 'required' ? 'mainContent.folderNameRequired' : 'mainContent.folderNameInvalid'),
      );
    else if (parentPath === '') toast.error(t('mainContent.folderLocationRequired'));
    else if (!isSubmitting) void create();
  };

  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      closeIcon="never"
      title={t('mainContent.newFolderTitle')}
      description={<span className="visually-hidden">{t('mainContent.newFolderDescription')}</span>}
      footer={
        <>
          <Button onClick={() => onOpenChange(false)}>{t('common:close')}</Button>
          <Button type="submit" form={formId} variant="primary" loading={isSubmitting}>
            {t('common:confirm')}
          </Button>
        </>
      }
    >
      <form id={formId} noValidate className={styles.form} onSubmit={submit}>
        <TextField
          label={t('mainContent.folderNameLabel')}
          value={name}
          onFocus={(event) => event.target.select()}
          onChange={(event) => setName(event.target.value)}
        />
        <div className={styles.location}>
          <span id={`${formId}location`}>{t('mainContent.folderLocationLabel')}</span>
          <output aria-labelledby={`${formId}location`} title={parentPath}>
            {parentPath || t('mainContent.folderLocationLoading')}
          </output>
          <Button
            // The cursor stays in the field for the name.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => void changeLocation()}
          >
            {t('mainContent.changeFolderLocation')}
          </Button>
        </div>
      </form>
    </Dialog>
  );
}

/** Spares the way to the main process, which knows all the rules. */
function checkNewFolderName(text: string): 'required' | 'invalid' | undefined {
  // Trimmed first, so blanks alone count as missing and 'plans. ' is caught by its final period.
  // 'my.plans' passes, since a period is refused only at the end.
  const name = text.trim();
  if (name === '') return 'required';
  return FORBIDDEN.test(name) ? 'invalid' : undefined;
}

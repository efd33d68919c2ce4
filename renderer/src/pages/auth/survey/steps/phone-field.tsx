import type { ChangeEvent, ClipboardEvent, ComponentProps } from 'react';
import { flushSync } from 'react-dom';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { formatPhoneNumber } from '../phone.ts';

interface PhoneFieldProps extends ComponentProps<typeof TextField> {
  onValueChange: (value: string) => void;
}

/** Adds hyphens while the user types, and keeps the cursor behind the same digit. */
export function PhoneField({ onValueChange, ...field }: PhoneFieldProps) {
  const handleChange = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const digitsBefore = target.value.slice(0, target.selectionStart ?? undefined).replace(/\D/g, '').length;
    const formatted = formatPhoneNumber(target.value);
    flushSync(() => onValueChange(formatted));
    const cursor = positionAfterDigits(formatted, digitsBefore);
    target.setSelectionRange(cursor, cursor);
  };
  // Before the field's maximum length applies: a pasted number may have spaces and brackets.
  const handlePaste = (event: ClipboardEvent<HTMLInputElement>) => {
    event.preventDefault();
    const { value, selectionStart, selectionEnd } = event.currentTarget;
    const before = value.slice(0, selectionStart ?? 0);
    const after = value.slice(selectionEnd ?? 0);
    onValueChange(formatPhoneNumber(before + event.clipboardData.getData('text') + after));
  };
  return (
    <TextField
      {...field}
      type="tel"
      inputMode="numeric"
      autoComplete="tel-national"
      maxLength={13}
      onChange={handleChange}
      onPaste={handlePaste}
    />
  );
}

function positionAfterDigits(text: string, count: number): number {
  return new RegExp(`^(?:\\D*\\d){${count}}`).exec(text)?.[0].length ?? text.length;
}

/*
 * Lets the user switch auto sync on or off and edit its interval in seconds or minutes. The owner
 * holds the value, in seconds throughout, with 0 for off; the unit is a matter of display and
 * lives here. `AutoSyncIntervalControl` picks the unit and mends values that are too small, while
 * `IntervalField` keeps half-typed text to itself and passes on converted seconds.
 */
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { CompactSelect } from '#renderer/shared/components/controls/compact-select.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { SMALLEST_POLLING_INTERVAL_SEC } from '#shared/settings/user-settings.ts';
import { AutoSyncEntry } from './auto-sync-toggle.tsx';
import styles from './sync.module.css';
import { DEFAULT_INTERVAL_SEC } from './use-sync-settings.ts';

/**
 * `seconds` converts to the stored value, while `smallest` and `largest` count in the unit itself;
 * both upper ends come to 3600 seconds.
 */
const units = {
  sec: { seconds: 1, smallest: SMALLEST_POLLING_INTERVAL_SEC, largest: 3600, label: 'unitSec' },
  min: { seconds: 60, smallest: 1, largest: 60, label: 'unitMin' },
} as const;
type Unit = keyof typeof units;

interface AutoSyncIntervalControlProps {
  /** Seconds; 0 is off. */
  value: number;
  onChange: (seconds: number) => void;
}

export function AutoSyncIntervalControl({ value, onChange }: AutoSyncIntervalControlProps) {
  const { t } = useTranslation('settings');
  const isOn = value > 0;
  /** What comes back when it is switched on again. */
  const lastInterval = useRef(DEFAULT_INTERVAL_SEC);
  /** Until somebody works with it, the unit suits the value, which may still be on its way. */
  const [chosenUnit, setChosenUnit] = useState<Unit>();
  // Whole minutes are shown as such: 120 gives 2 minutes, 90 stays in seconds, and so does 0.
  const unit = chosenUnit ?? (isOn && value % units.min.seconds === 0 ? 'min' : 'sec');

  // biome-ignore lint/correctness/useExhaustiveDependencies: it answers to the value alone.
  useEffect(() => {
    if (!isOn) return;
    // A stored 2 with a minimum of 3 is remembered as 3 and written back as 3. While off, the
    // effect returns earlier, so the last interval outlives the 0.
    lastInterval.current = Math.max(SMALLEST_POLLING_INTERVAL_SEC, value);
    if (value < SMALLEST_POLLING_INTERVAL_SEC) onChange(SMALLEST_POLLING_INTERVAL_SEC);
  }, [value]);

  const changeUnit = (next: Unit) => {
    setChosenUnit(next);
    const { seconds, smallest } = units[next];
    // Rounds to whole units, at least the smallest: 90 seconds become 2 minutes, stored as 120,
    // and 30 become 1 minute. Picking the current unit again stores nothing.
    if (next !== unit) onChange(Math.max(smallest, Math.round(value / seconds)) * seconds);
  };
  return (
    <AutoSyncEntry isOn={isOn} onChange={(turnsOn) => onChange(turnsOn ? lastInterval.current : 0)}>
      {isOn && (
        <>
          <IntervalField
            value={value}
            unit={unit}
            onChange={(seconds) => {
              // Pins the unit at the first stored number. Otherwise typing 60 in seconds would
              // make the value a whole minute and switch the unit under the user's hands.
              setChosenUnit(unit);
              onChange(seconds);
            }}
          />
          <CompactSelect
            ariaLabel={t('pollingInterval')}
            options={(['sec', 'min'] as const).map((each) => ({ value: each, label: t(units[each].label) }))}
            value={unit}
            onChange={changeUnit}
          />
        </>
      )}
    </AutoSyncEntry>
  );
}

interface IntervalFieldProps extends AutoSyncIntervalControlProps {
  unit: Unit;
}

function IntervalField({ value, unit, onChange }: IntervalFieldProps) {
  const { t } = useTranslation('settings');
  /** From the first key to the end of the typing the field belongs to its user. */
  const [typed, setTyped] = useState<string | null>(null);
  const { seconds, smallest, largest } = units[unit];

  const type = (text: string) => {
    setTyped(text);
    const number = Number.parseInt(text, 10);
    // Empty text parses to NaN, which fails the comparison, so nothing is stored until the number
    // is large enough.
    if (number >= smallest) onChange(number * seconds);
  };
  const endTyping = () => {
    // Leaving the field untouched must not write the value anew.
    if (typed === null) return;
    setTyped(null);
    // Text without a number counts as 0 and is raised to the smallest, so an emptied minutes field
    // stores 60.
    onChange(Math.max(smallest, Number.parseInt(typed, 10) || 0) * seconds);
  };
  return (
    <TextField
      type="number"
      label={t('pollingInterval')}
      labelHidden
      className={styles.number}
      min={smallest}
      max={largest}
      placeholder={String(DEFAULT_INTERVAL_SEC)}
      value={typed ?? value / seconds}
      onChange={(event) => type(event.target.value)}
      onBlur={endTyping}
    />
  );
}

/*
 * Renders the inputs for when a job runs: repeatedly at a frequency, or once on a date. The owner
 * holds the whole schedule, and each input sends back a copy with its change merged in. Fields
 * that do not apply to the chosen kind or frequency are hidden but keep their values, so switching
 * back restores them. Dates are computed on the local calendar, matching the time zone shown below
 * the fields.
 */
import { useTranslation } from 'react-i18next';
import { CompactSelect } from '#renderer/shared/components/controls/compact-select.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { buildOnceRunAt, type Frequency, type ScheduleKind } from './build-schedule.ts';
import styles from './editor.module.css';
import { localTimeZone } from './local-time-zone.ts';

/**
 * Holds the input as typed, not yet validated. The day of the month is a string so that the field
 * can be empty or incomplete while the user types.
 */
interface TypedSchedule {
  kind: ScheduleKind;
  frequency: Frequency;
  /**
   * Numbered from 0 to 6, with 1 for Monday and 5 for Friday; the order is that of the clicks.
   */
  weekdays: readonly number[];
  dayOfMonth: string;
  time: string;
  date: string;
}

/**
 * A function rather than a constant, so that the date is that of the moment the dialog opens and
 * not of the moment the module was loaded.
 */
export const defaultSchedule = (): TypedSchedule => ({
  kind: 'repeat',
  frequency: 'daily',
  weekdays: [1],
  dayOfMonth: '1',
  time: '09:00',
  date: today(),
});

interface ScheduleFieldsProps {
  schedule: TypedSchedule;
  onChange: (schedule: TypedSchedule) => void;
  dataUi: string;
}

/** The fields for the time of a job. */
export function ScheduleFields({ schedule, onChange, dataUi }: ScheduleFieldsProps) {
  const { t } = useTranslation('scheduledJobs');
  // Merges into the schedule of the current render. Values that change together must go into one
  // call, as kind and date do below; a second call in the same event would start from the old
  // schedule and undo the first.
  const change = (changes: Partial<TypedSchedule>) => onChange({ ...schedule, ...changes });
  const { kind, frequency, weekdays, dayOfMonth, time, date } = schedule;
  const frequencies = ['daily', 'weekdays', 'weekly', 'monthly'] as const;
  return (
    <>
      <fieldset className={styles.group}>
        <legend>{t('form.scheduleLabel')}</legend>
        <div className={styles.choices}>
          {(['repeat', 'once'] as const).map((each) => (
            <label key={each} className={styles.choice}>
              <input
                type="radio"
                name="kind"
                checked={kind === each}
                data-ui={`${dataUi}.kind-${each}`}
                onChange={() => change({ kind: each, date: nextDateFor(schedule) })}
              />
              {t(`form.${each}`)}
            </label>
          ))}
        </div>
      </fieldset>
      <div className={styles.line}>
        {kind === 'repeat' ? (
          <div className={styles.group}>
            <span>{t('form.frequencyLabel')}</span>
            <CompactSelect
              ariaLabel={t('form.frequencyLabel')}
              className={styles.select}
              options={frequencies.map((value) => ({ value, label: t(`form.frequency.${value}`) }))}
              value={frequency}
              onChange={(value) => change({ frequency: value })}
            />
          </div>
        ) : (
          <TextField
            type="date"
            label={t('form.dateLabel')}
            min={today()}
            data-ui={`${dataUi}.date-input`}
            value={date}
            onChange={(event) => change({ date: event.target.value })}
          />
        )}
        {kind === 'repeat' && frequency === 'monthly' && (
          <div className={styles.dayOfMonth}>
            <TextField
              type="number"
              label={t('form.dayOfMonthLabel')}
              min={1}
              max={31}
              data-ui={`${dataUi}.day-of-month-input`}
              value={dayOfMonth}
              onChange={(event) => change({ dayOfMonth: event.target.value })}
            />
            {t('form.dayOfMonthSuffix')}
          </div>
        )}
        <TextField
          type="time"
          step={60}
          label={t('form.timeLabel')}
          data-ui={`${dataUi}.time-input`}
          value={time}
          onChange={(event) => change({ time: event.target.value })}
        />
      </div>
      {kind === 'repeat' && frequency === 'weekly' && (
        <Weekdays weekdays={weekdays} onChange={(days) => change({ weekdays: days })} dataUi={dataUi} />
      )}
      <p className={styles.zone}>
        {t('form.timezoneLabel')} <span data-ui={`${dataUi}.timezone`}>{localTimeZone()}</span>
        <small>{t('form.timezoneHint')}</small>
      </p>
    </>
  );
}

interface WeekdaysProps {
  weekdays: readonly number[];
  onChange: (weekdays: readonly number[]) => void;
  dataUi: string;
}

function Weekdays({ weekdays, onChange, dataUi }: WeekdaysProps) {
  const { t } = useTranslation('scheduledJobs');
  return (
    <fieldset className={styles.group}>
      <legend>{t('form.weekdaysLabel')}</legend>
      <div className={styles.weekdays}>
        {([0, 1, 2, 3, 4, 5, 6] as const).map((day) => {
          // A click toggles the day: from [1], choosing 5 gives [1, 5], and then clicking 1 leaves
          // [5]. The last day can be removed as well; an empty choice is reported only on
          // submission.
          const isChosen = weekdays.includes(day);
          return (
            <button
              key={day}
              type="button"
              aria-pressed={isChosen}
              data-ui={`${dataUi}.weekday-${day}`}
              onClick={() =>
                onChange(isChosen ? weekdays.filter((other) => other !== day) : [...weekdays, day])
              }
            >
              {t(`weekday.${day}`)}
            </button>
          );
        })}
      </div>
    </fieldset>
  );
}

/** The selected date, or tomorrow if the time has already passed on it. */
function nextDateFor(schedule: TypedSchedule): string {
  // Other errors, such as a missing date, leave the date as it is. With 2025-06-30 and 09:00
  // selected, the date stays at 08:59 on that day but becomes 2025-07-01 at 09:00. Tomorrow is
  // counted from today, not from the selected date.
  const once = buildOnceRunAt(schedule, new Date());
  return !once.ok && once.error === 'past' ? dateIn(1) : schedule.date;
}

/**
 * Computed anew on each call, so a dialog left open past midnight gets the new day at its next
 * render.
 */
const today = () => dateIn(0);

/** In local time, as in "2025-06-30". */
function dateIn(days: number): string {
  const date = new Date();
  // setDate carries over into the next month: one day after 30 June is set as 31 June and becomes
  // 1 July.
  date.setDate(date.getDate() + days);
  // The local getters are used because toISOString would give the UTC day, which can differ near
  // midnight. Months count from 0, hence the 1 added.
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return parts.map((part) => String(part).padStart(2, '0')).join('-');
}

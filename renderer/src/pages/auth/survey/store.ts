import { atom } from 'jotai';
import type { Channel, CompanySize, Job, Role } from './options.ts';
import { type SurveyStep, stepSchemas } from './step-schemas.ts';

export const SURVEY_STEPS: readonly SurveyStep[] = ['role', 'jtbd', 'profile', 'channel'];

interface OnboardingData {
  role: Role | null;
  /** The text for the role "etc". */
  roleEtc: string;
  jtbd: Job | null;
  companyName: string;
  companySize: CompanySize | null;
  /** With its hyphens. */
  phone: string;
  channel: Channel | null;
  /** The text for the channel "other". */
  channelOther: string;
}

/** Set once all steps are complete. */
export type OnboardingAnswers = { [Field in keyof OnboardingData]: NonNullable<OnboardingData[Field]> };

const initialOnboardingData: OnboardingData = {
  role: null,
  roleEtc: '',
  jtbd: null,
  companyName: '',
  companySize: null,
  phone: '',
  channel: null,
  channelOther: '',
};

const currentStepAtom = atom<SurveyStep>('role');
const onboardingDataAtom = atom(initialOnboardingData);

const isCurrentStepValidAtom = atom(
  (get) => stepSchemas[get(currentStepAtom)]?.safeParse(get(onboardingDataAtom)).success ?? false,
);

const goToNextStepAction = atom(null, (get, set) => {
  const next = SURVEY_STEPS[SURVEY_STEPS.indexOf(get(currentStepAtom)) + 1];
  if (next) set(currentStepAtom, next);
});

const goToPrevStepAction = atom(null, (get, set) => {
  const previous = SURVEY_STEPS[SURVEY_STEPS.indexOf(get(currentStepAtom)) - 1];
  if (previous) set(currentStepAtom, previous);
});

const updateDataAction = atom(null, (get, set, changes: Partial<OnboardingData>) => {
  set(onboardingDataAtom, { ...get(onboardingDataAtom), ...changes });
});

const resetOnboardingAction = atom(null, (_get, set) => {
  set(currentStepAtom, 'role');
  set(onboardingDataAtom, initialOnboardingData);
});

/** The answers so far and the current step, kept while another screen is shown. */
export const surveyStore = {
  currentStepAtom,
  onboardingDataAtom,
  isCurrentStepValidAtom,
  goToNextStepAction,
  goToPrevStepAction,
  updateDataAction,
  resetOnboardingAction,
};

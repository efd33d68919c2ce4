import type { ComponentType } from 'react';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import {
  CitedPassagePicture,
  ConnectedFolderPicture,
  SyncedFolderPicture,
  TaggedQuestionPicture,
} from './step-pictures.tsx';

interface OnboardingStep {
  /** Under which the texts of the project have its title and description. */
  key: `${'step' | 'onpremStep'}${1 | 2 | 3}`;
  /** Files of the assets host. */
  image?: string;
  video?: string;
  /** Stands in for them where they cannot be had. */
  Picture: ComponentType;
}

const steps: readonly OnboardingStep[] = [
  { key: 'step1', video: '01.mp4', Picture: CitedPassagePicture },
  { key: 'step2', image: '02.png', Picture: SyncedFolderPicture },
  { key: 'step3', video: '03.mp4', Picture: TaggedQuestionPicture },
];

/** With files of the same names on an assets host of its own. */
const onPremisesSteps: readonly OnboardingStep[] = [
  { key: 'onpremStep1', video: '01.mp4', Picture: ConnectedFolderPicture },
  { key: 'onpremStep2', image: '02.png', Picture: SyncedFolderPicture },
  { key: 'onpremStep3', video: '03.mp4', Picture: TaggedQuestionPicture },
];

/** Those of this deployment. */
export function onboardingSteps(): readonly OnboardingStep[] {
  return buildSettings.onPremisesUpdateOrigin === null ? steps : onPremisesSteps;
}

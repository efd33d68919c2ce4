import type { ComponentType } from 'react';
import { CitedPassagePicture, SyncedFolderPicture, TaggedQuestionPicture } from './step-pictures.tsx';

interface OnboardingStep {
  /** Under which the texts of the project have its title and description. */
  key: 'step1' | 'step2' | 'step3';
  /** Files of the assets host. */
  image?: string;
  video?: string;
  /** Stands in for them where they cannot be had. */
  Picture: ComponentType;
}

export const onboardingSteps: readonly OnboardingStep[] = [
  { key: 'step1', video: '01.mp4', Picture: CitedPassagePicture },
  { key: 'step2', image: '02.png', Picture: SyncedFolderPicture },
  { key: 'step3', video: '03.mp4', Picture: TaggedQuestionPicture },
];

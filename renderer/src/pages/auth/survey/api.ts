import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { SurveyRequest } from '#shared/service-api/surveys.ts';
import type { OnboardingAnswers } from './store.ts';

const log = areaLog('submitSurvey');

/** The limit for sending all records together, since the application opens only afterwards. */
const TIME_LIMIT_MS = 20_000;

async function createSurvey(survey: SurveyRequest, signal?: AbortSignal): Promise<void> {
  try {
    await rendererApiClient.postWithoutResponse('/users/survey', survey, { signal });
  } catch (error) {
    log.warn('createSurvey failed', error);
  }
}

/** Sends one record for each step, in order. The application opens even if one of them can't be sent. */
async function submitAllSurveys(answers: OnboardingAnswers): Promise<void> {
  const signal = AbortSignal.timeout(TIME_LIMIT_MS);
  for (const survey of surveysOf(answers)) await createSurvey(survey, signal);
}

export const onboardingSurveyApi = { createSurvey, submitAllSurveys };

function surveysOf(answers: OnboardingAnswers): SurveyRequest[] {
  const { role, roleEtc, jtbd, companyName, companySize, phone, channel, channelOther } = answers;
  return [
    {
      survey_subject_text: 'role',
      survey_selections: role === 'etc' ? { etc: roleEtc } : { value: role },
    },
    { survey_subject_text: 'jtbd', survey_selections: { value: jtbd } },
    { survey_subject_text: 'profile', survey_selections: { companyName, companySize, phone } },
    {
      survey_subject_text: 'channel',
      survey_selections: channel === 'other' ? { other: channelOther } : { value: channel },
    },
  ];
}

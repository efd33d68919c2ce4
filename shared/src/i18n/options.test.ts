import { createInstance, type i18n } from 'i18next';
import { beforeAll, expect, test } from 'vitest';
import { i18nOptions } from './options.ts';

let english: i18n;
let korean: i18n;

beforeAll(async () => {
  english = await startIn('en');
  korean = await startIn('ko');
});

async function startIn(language: string): Promise<i18n> {
  const texts = createInstance();
  await texts.init({ ...i18nOptions, lng: language });
  return texts;
}

test.each([
  [0, '0 images were not included in the HTML file.'],
  [1, '1 image was not included in the HTML file.'],
  [2, '2 images were not included in the HTML file.'],
])('English has a singular form: %i', (count, text) => {
  expect(english.t('canvas.exportHtmlImagesOmitted', { count })).toBe(text);
  expect(korean.t('canvas.exportHtmlImagesOmitted', { count })).toBe(
    `이미지 ${count}개는 HTML에 포함되지 않았습니다.`,
  );
});

test('an empty text does not fall back to the other language', () => {
  expect(english.t('scheduledJobs:form.dayOfMonthSuffix')).toBe('');
  expect(korean.t('scheduledJobs:form.dayOfMonthSuffix')).toBe('일');
});

test.each([
  ['en-US', 'Retry'],
  ['EN', 'Retry'],
  ['ko-KR', '다시 시도'],
  ['fr', '다시 시도'],
])('system language %s shows "%s"', async (language, text) => {
  expect((await startIn(language)).t('retry')).toBe(text);
});

test('a text that is missing in English is shown in Korean', () => {
  // Without a count there is no English form to choose.
  expect(english.t('canvas.exportHwpxImagesOmitted')).toBe('이미지 개는 HWPX에 포함되지 않았습니다.');
});

test('values are inserted as they are, and only marked numbers are formatted', () => {
  expect(english.t('chat:sourceReference.sourceChars', { count: 12345 })).toBe('12,345 chars');
  expect(korean.t('chat:sourceReference.sourceChars', { count: 12345 })).toBe('12,345자');
  expect(english.t('common:canvas.versionCharCount', { count: 12345 })).toBe('12345 chars');
  const path = '<b>&"$t(common:ok) {{count}}';
  expect(english.t('project:integrated.sourceSummary', { path, count: 2 })).toBe(`${path} and 2 more`);
});

test('a missing value shows nothing', () => {
  expect(english.t('fileStatus:Unknown')).toBe('Unknown error ()');
  expect(english.t('chat:sourceReference.sourceChars')).toBe(' chars');
});

test('an unknown key shows its path, and does not compile', () => {
  // @ts-expect-error no such text
  expect(english.t('fileStatus:NoSuchText')).toBe('NoSuchText');
  // @ts-expect-error no such namespace
  expect(english.t('menus:undo')).toBe('undo');
});

test('several namespaces are searched in order', () => {
  const t = korean.getFixedT(null, ['fileStatus', 'file']);
  expect(t('processing')).toBe('처리 중');
  expect(t('file:processing')).toBe('파일 처리중');
  // Only the second table holds this one. With a default, the compiler takes any name.
  expect(t('uploadFailed', 'uploadFailed')).toBe('파일 처리 실패');
});

test('lists are returned completely', () => {
  expect(korean.t('settings:patternHelp.rows', { returnObjects: true })).toEqual([
    { pattern: '*', desc: '모든 파일' },
    { pattern: '*.pdf', desc: 'PDF 파일만' },
    { pattern: '리포트.hwp', desc: '특정 파일 지정' },
    { pattern: '보고서/**', desc: '보고서 폴더 내의 모든 파일' },
    { pattern: '보고서/**/*.hwp', desc: '보고서 폴더 내의 모든 HWP 파일' },
  ]);
});

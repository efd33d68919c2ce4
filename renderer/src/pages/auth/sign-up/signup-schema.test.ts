import i18next from 'i18next';
import { beforeAll, expect, test } from 'vitest';
import { i18nOptions } from '#shared/i18n/options.ts';
import { type SignupForm, validateSignupForm } from './signup-schema.ts';

const good: SignupForm = {
  email: 'mina@torvan.example',
  name: 'Mina',
  password: 'passphrase',
  confirmPassword: 'passphrase',
};

beforeAll(() => i18next.init({ ...i18nOptions, lng: 'en' }));

const issuesOf = (changes: Partial<SignupForm>) =>
  validateSignupForm({ ...good, ...changes }).error?.issues.map(
    ({ path, message }) => `${path.join('.') || 'form'}: ${message}`,
  ) ?? [];

test.each<[Partial<SignupForm>, string[]]>([
  [{}, []],
  [{ email: ' mina@torvan.example' }, ['email: Invalid email format.']],
  [{ email: '' }, ['email: Invalid email format.', 'email: Please enter your email.']],
  [{ name: ' ' }, ['name: Please enter your name.']],
  [
    { password: 'seven77 ', confirmPassword: 'seven77 ' },
    ['password: Password must be at least 8 characters.'],
  ],
  // A blank is part of a password: the service stores it as typed.
  [{ confirmPassword: 'passphrase ' }, ['form: Passwords do not match.']],
  [
    { name: '', confirmPassword: '' },
    [
      'name: Please enter your name.',
      'confirmPassword: Please enter your password.',
      'form: Passwords do not match.',
    ],
  ],
])('%j gives %j', (changes, issues) => {
  expect(issuesOf(changes)).toEqual(issues);
});

test('messages follow the language', async () => {
  await i18next.changeLanguage('ko');
  expect(issuesOf({ name: '' })).toEqual(['name: 이름을 입력해 주세요.']);
});

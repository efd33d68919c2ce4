import { delimiter } from 'node:path';

const SECRET_BEGINNING = /^(AWS|AZURE|GH|GITHUB|ANTHROPIC|OPENAI)_/i;
const SECRET_NAME = /^(GOOGLE_APPLICATION_CREDENTIALS|NPM_TOKEN|NODE_AUTH_TOKEN)$/i;
const SECRET_ENDING = /_(TOKEN|SECRET|SECRET_KEY|API_KEY|PASSWORD|CREDENTIALS)$/i;

/**
 * The user's environment without variables that give access to accounts, and without settings for another installation
 * of the agent server.
 */
export function scrubSecretEnv(
  env: NodeJS.ProcessEnv,
  { allowAws = false }: { allowAws?: boolean } = {},
): Record<string, string> {
  const isSecret = (name: string) =>
    /^AWS_/i.test(name)
      ? !allowAws
      : SECRET_BEGINNING.test(name) || SECRET_NAME.test(name) || SECRET_ENDING.test(name);
  const kept = Object.entries(env).filter(
    (entry): entry is [string, string] =>
      entry[1] !== undefined && !isSecret(entry[0]) && !/^OPENCODE_/i.test(entry[0]),
  );
  return Object.fromEntries(kept);
}

/** Puts the folder first in the search path. On Windows the variable's name may be written "Path". */
export function prependPath(env: Record<string, string>, folder: string): Record<string, string> {
  const names = Object.keys(env).filter((name) => name.toUpperCase() === 'PATH');
  const [name = 'PATH', ...others] = names;
  const path = [folder, env[name]].filter(Boolean).join(delimiter);
  const rest = Object.entries(env).filter(([each]) => !others.includes(each));
  return { ...Object.fromEntries(rest), [name]: path };
}

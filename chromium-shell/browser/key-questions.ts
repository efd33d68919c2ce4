/**
 * Where pages ask what becomes of a key. Nothing is there: DevTools answers before the request reaches the network,
 * while the page waits as it would for the system. Its port is one that leads to this process alone.
 */
export const KEY_QUESTION_ADDRESS = 'http://localhost:700/key';

/** Lets the documents under this Content-Security-Policy ask, and leaves everything else as it is. */
export function allowKeyQuestions(policies: string): string {
  return policies.split(',').map(allowInPolicy).join(',');
}

function allowInPolicy(policy: string): string {
  const directives = policy.split(';').map((directive) => directive.trim());
  const sourcesOf = (name: string) =>
    directives
      .find((directive) => directive.split(/\s/, 1)[0]?.toLowerCase() === name)
      ?.split(/\s+/)
      .slice(1);
  const sources = sourcesOf('connect-src') ?? sourcesOf('default-src');
  if (!sources) return policy;
  const allowed = [...sources.filter((source) => source.toLowerCase() !== "'none'"), KEY_QUESTION_ADDRESS];
  // Of a directive that stands there twice the first one counts.
  return `connect-src ${allowed.join(' ')}; ${policy.trim()}`;
}

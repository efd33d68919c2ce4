/**
 * Pages send a synchronous request to this address to ask whether a key event is prevented. DevTools answers
 * it before it reaches the network. The port is reserved for this process.
 */
export const KEY_QUESTION_ADDRESS = 'http://localhost:700/key';

/** Extends a Content-Security-Policy so that its documents may send key events to this address. */
export function allowKeyQuestions(policies: string): string {
  return policies.split(',').map(allowInPolicy).join(',');
}

function allowInPolicy(policy: string): string {
  const directives = policy.split(';').map((directive) => directive.trim());
  const nameOf = (directive: string) => directive.split(/\s/, 1)[0]?.toLowerCase();
  // Of duplicate directives only the first one counts.
  const sourcesOf = (name: string) =>
    directives
      .find((directive) => nameOf(directive) === name)
      ?.split(/\s+/)
      .slice(1);
  const sources = sourcesOf('connect-src') ?? sourcesOf('default-src');
  if (!sources) return policy;
  const allowed = [...sources.filter((source) => source.toLowerCase() !== "'none'"), KEY_QUESTION_ADDRESS];
  const others = directives.filter((directive) => directive && nameOf(directive) !== 'connect-src');
  return [`connect-src ${allowed.join(' ')}`, ...others].join('; ');
}

/**
 * Chromium runs the preload script in an isolated context: it shares the DOM with the page but no JavaScript
 * values. This passes calls between both contexts through events on a private element. Data is copied;
 * functions and promises are replaced by proxies. Serialised into both contexts, so it must not refer to
 * anything outside the function.
 */
export function joinWorlds(channel: EventTarget, ownName: string, otherName: string) {
  type Callable = (...args: unknown[]) => unknown;
  type Crossing =
    | ['data', unknown]
    | ['function', number]
    | ['promise', number]
    | ['array', Crossing[]]
    | ['object', [string, Crossing][]];

  const functions = new Map<number, Callable>();
  let lastId = 0;
  /** Nested calls are answered first, so the last answer belongs to the current call. */
  const answers: ['returned' | 'thrown', Crossing][] = [];
  const unused = new FinalizationRegistry<number>((id) => dispatch(`release-${otherName}`, id));

  channel.addEventListener(`answer-${ownName}`, (event) => answers.push((event as CustomEvent).detail));
  channel.addEventListener(`release-${ownName}`, (event) => functions.delete((event as CustomEvent).detail));
  channel.addEventListener(`call-${ownName}`, (event) => {
    const [id, args] = (event as CustomEvent<[number, Crossing[]]>).detail ?? [];
    try {
      if (!args) throw new Error('An object could not be cloned.');
      const result = functions.get(id as number)?.(...args.map(receive));
      dispatch(`answer-${otherName}`, ['returned', send(result)]);
    } catch (error) {
      dispatch(`answer-${otherName}`, ['thrown', ['data', error]]);
    }
  });

  function dispatch(type: string, detail: unknown): void {
    channel.dispatchEvent(new CustomEvent(type, { detail }));
  }

  function call(id: number, args: unknown[]): unknown {
    dispatch(`call-${otherName}`, [id, args.map(send)]);
    const answer = answers.pop();
    if (!answer) throw new Error('An object could not be cloned.');
    const [outcome, result] = answer;
    if (outcome === 'thrown') throw receive(result);
    return receive(result);
  }

  function keep(callable: Callable): number {
    lastId += 1;
    functions.set(lastId, callable);
    return lastId;
  }

  function isPlain(value: unknown): value is object {
    const prototype = value !== null && typeof value === 'object' && Object.getPrototypeOf(value);
    return prototype === Object.prototype || prototype === null;
  }

  function isOnlyData(value: unknown): boolean {
    if (typeof value === 'function' || value instanceof Promise) return false;
    if (Array.isArray(value)) return value.every(isOnlyData);
    return !isPlain(value) || Object.values(value).every(isOnlyData);
  }

  function send(value: unknown): Crossing {
    if (isOnlyData(value)) return ['data', value];
    if (typeof value === 'function') return ['function', keep(value as Callable)];
    if (value instanceof Promise)
      return ['promise', keep((resolve, reject) => void value.then(resolve as Callable, reject as Callable))];
    if (Array.isArray(value)) return ['array', value.map(send)];
    return ['object', Object.entries(value as object).map(([key, item]) => [key, send(item)])];
  }

  function receive([kind, content]: Crossing): unknown {
    switch (kind) {
      case 'function': {
        const callable = (...args: unknown[]) => call(content, args);
        unused.register(callable, content);
        return callable;
      }
      case 'promise':
        return new Promise((resolve, reject) => {
          call(content, [resolve, reject]);
          dispatch(`release-${otherName}`, content);
        });
      case 'array':
        return content.map(receive);
      case 'object':
        return Object.fromEntries(content.map(([key, item]) => [key, receive(item)]));
      default:
        return content;
    }
  }

  return { call, keep };
}

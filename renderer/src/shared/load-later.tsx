import { type ComponentType, type ReactNode, use } from 'react';

interface LaterPart<Props> {
  (props: Props): ReactNode;
  /** Brings the part before it is needed. */
  preload(): Promise<void>;
}

const failedLoads = new Set<() => void>();

/** Makes a part of the page that comes with its first use. It stands inside a `Suspense` and an `ErrorBoundary`. */
export function loadLater<Props extends object>(load: () => Promise<ComponentType<Props>>): LaterPart<Props> {
  let Part: ComponentType<Props> | undefined;
  let loading: Promise<void> | undefined;

  const start = () => {
    loading ??= load().then(
      (loaded) => {
        Part = loaded;
        // Read by `use`, which then has nothing to wait for.
        Object.assign(loading ?? {}, { status: 'fulfilled' });
      },
      (error) => {
        // React renders more than once what fails: it has to meet the same failure until a person tries again.
        failedLoads.add(() => {
          loading = undefined;
        });
        throw error;
      },
    );
    return loading;
  };

  const render = (props: Props) => {
    use(start());
    return Part && <Part {...props} />;
  };
  const preload = () =>
    start().catch(() => {
      // Nobody has seen it fail.
      loading = undefined;
    });
  return Object.assign(render, { preload });
}

/** Lets parts whose loading failed load anew. */
export function forgetFailedLoads(): void {
  for (const forget of failedLoads) forget();
  failedLoads.clear();
}

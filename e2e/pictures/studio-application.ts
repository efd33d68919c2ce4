import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect } from '@playwright/test';
import type { TestService } from '#service/testing/start-service.ts';
import { Application } from '../application.ts';
import type { Person } from '../steps/people.ts';

type Credentials = Pick<Person, 'email' | 'password'>;

/**
 * The application that one scene after the other is played in. It has one window: that of the workspace, which may do
 * what most other pages do, or that of the sign-in. For another user it is started afresh.
 */
export class StudioApplication {
  readonly #service: TestService;
  #running: { user: string | undefined; application: Application } | undefined;

  constructor(service: TestService) {
    this.#service = service;
  }

  get current(): Application {
    if (!this.#running) throw new Error('No page has been opened');
    return this.#running.application;
  }

  async signedInAs(user: Credentials | undefined): Promise<Application> {
    if (this.#running && this.#running.user === user?.email) return this.#running.application;
    await this.stop();
    const userData = await mkdtemp(join(tmpdir(), 'torvan-pictures-'));
    const settings = { apiBaseUrl: this.#service.address, autoUpdateEnabled: false };
    const application = new Application({ userData, settings });
    this.#running = { user: user?.email, application };
    await application.start();
    const page = await application.window('auth');
    // From then on it no longer asks who is signed in.
    await page.getByRole('button').nth(1).waitFor();
    if (user) {
      const signIn = async ({ email, password }: Credentials) => {
        const { auth } = window.torvan;
        await auth.login({ email, password });
        // The window closes before it hears the answer.
        void auth.onLoginSuccess({ isSurveyDone: true });
      };
      await page.evaluate(signIn, { email: user.email, password: user.password });
      await application.window('workspace');
      await expect.poll(() => application.pages.length).toBe(1);
    }
    return application;
  }

  async stop(): Promise<void> {
    if (!this.#running) return;
    const { application } = this.#running;
    this.#running = undefined;
    // Documents on their way to the service would hold the application back.
    await application.pages[0]?.evaluate(() => window.torvan.project.registerProject(null));
    await application.stop();
    await rm(application.userData, { recursive: true, force: true, maxRetries: 10 });
  }
}

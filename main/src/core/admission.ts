import { AppError } from '#shared/errors/app-error.ts';

/**
 * The user who may open folders: signed in, with a verified address and the survey answered. Sign-in sets it;
 * everything that opens a folder checks it.
 */
export class Admission {
  /** Undefined while nobody is signed in or steps of the sign-in are missing. */
  userId: number | undefined;

  get isGranted(): boolean {
    return this.userId !== undefined;
  }

  /** The account that what is allowed, opened or typed now belongs to. */
  get accountId(): number {
    if (this.userId !== undefined) return this.userId;
    throw new AppError({ code: ['Admission', 'Missing'], message: 'Nobody is signed in' });
  }
}

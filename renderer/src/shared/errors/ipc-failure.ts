import { toast } from 'sonner';
import { AppError } from '#shared/errors/app-error.ts';
import type { IpcFailure, IpcResult } from '#shared/ipc/contract.ts';

/** A failed call of the main process as an error like any other. */
export function toError({ error, code }: IpcFailure): AppError {
  return new AppError({ code: code?.split(':'), message: error });
}

/** Whether the main process has done what it was asked for. If not, its user reads why. */
export function isDone<Data>(result: IpcResult<Data>): result is Exclude<IpcResult<Data>, IpcFailure> {
  if (!result.ok) toast.error(result.error);
  return result.ok;
}

/** For what reads errors, such as queries. */
export function dataOf<Data>(result: IpcResult<Data>): Data {
  if (result.ok) return result.data;
  throw toError(result);
}

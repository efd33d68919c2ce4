import { useMutation, useQuery } from '@tanstack/react-query';
import { APIError } from '#shared/http/api-error.ts';
import type {
  ResendVerificationRequest,
  ResetPasswordRequest,
  SignUpRequest,
  UpdateUserRequest,
  User,
  UserAnswer,
} from '#shared/service-api/accounts.ts';
import { GOOGLE_ONLY_ACCOUNT } from '#shared/service-api/google-only-account.ts';
import { rendererApiClient } from './api-client.ts';
import { troubleOf } from './missing-user.tsx';
import { queryClient } from './query-client.tsx';
import { USER_QUERY_KEY as QUERY_KEY } from './service-reach.ts';

const TRY_AGAIN_MS = 5000;

/** The notice of what is wrong waits for it. */
const USER_TIME_LIMIT_MS = 10_000;
/** Short: the session ends here in any case. */
const LOGOUT_TIME_LIMIT_MS = 3000;

const getMe = () => rendererApiClient.get<User>('/users/me', { timeLimitMs: USER_TIME_LIMIT_MS });
const logout = () => rendererApiClient.post('/auth/logout', {}, { timeLimitMs: LOGOUT_TIME_LIMIT_MS });
const updateMe = (changes: UpdateUserRequest) => rendererApiClient.patch<UserAnswer>('/users/me', changes);

/** Goes on trying until the service knows its user, unless only another sign-in can help. */
function useGetMe() {
  return useQuery({
    queryKey: QUERY_KEY,
    queryFn: getMe,
    staleTime: 0,
    refetchInterval: ({ state: { error } }) =>
      error && troubleOf(error) !== 'sessionExpired' ? TRY_AGAIN_MS : false,
  });
}

/** Signs out here also when the service could not be told. */
function useLogout() {
  return useMutation({
    mutationFn: logout,
    onSettled: () => void window.torvan.auth.clearTokenAndRestart(),
  });
}

function useUpdateMe() {
  return useMutation({
    mutationFn: updateMe,
    onSuccess: ({ user }) =>
      queryClient.setQueryData<User>(QUERY_KEY, (current) => current && { ...current, ...user }),
  });
}

/** The signed-in user, and what people do about their account without being signed in. */
export const userApi = {
  QUERY_KEY,
  getMe,
  useGetMe,
  useUser: useGetMe,
  useSessionUser: useGetMe,
  logout,
  useLogout,
  updateMe,
  useUpdateMe,

  /** Begins a sign-up. An address that has an account is refused with the status 409. */
  sendVerificationEmail: ({ username, ...body }: SignUpRequest) =>
    rendererApiClient.postWithoutResponse('/auth/email/send', { ...body, username: username || undefined }),
  resendVerificationEmail: (body: ResendVerificationRequest) =>
    rendererApiClient.postWithoutResponse('/auth/email/resend', body),
  requestResetPassword: (body: ResetPasswordRequest) =>
    rendererApiClient.postWithoutResponse('/auth/password/reset-request', body),
};

/** Whether the service refused because the account has no password. */
export function isGoogleOnlyAccountError(error: unknown): boolean {
  if (!(error instanceof APIError) || error.status !== 400) return false;
  const body = error.details as { detail?: unknown } | null | undefined;
  return body?.detail === GOOGLE_ONLY_ACCOUNT;
}

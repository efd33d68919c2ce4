import { afterAllHaveSaved } from './after-all-have-saved.ts';
import { userApi } from './user-api.ts';

/** The page's session: who is signed in, and the way out. */
export function useAuth() {
  const sessionUserQuery = userApi.useUser();
  const { mutate } = userApi.useLogout();
  const { data: user, isLoading: isAuthLoading } = sessionUserQuery;
  return {
    user,
    isAuthLoading,
    isAuthenticated: !isAuthLoading && Boolean(user),
    logout: () => void afterAllHaveSaved(() => mutate()),
    sessionUserQuery,
  };
}

export type StepResult = { ok: boolean; token: string };
export type RefreshSteps = {
  refreshSession: () => Promise<StepResult>;
  refreshProfile: (token: string) => Promise<StepResult>;
  refreshPlatforms: (token: string) => Promise<boolean>;
};
export type RefreshResult = { sessionOk: boolean; profileOk: boolean; platformsOk: boolean };

/**
 * Refreshes the sign-in, then the profile, then the platform accounts. A failed step does not stop the next ones, unless
 * there is no usable token left.
 */
export const refreshAllSessionData = async (
  steps: RefreshSteps,
  { authenticatedSession }: { authenticatedSession?: StepResult } = {},
): Promise<RefreshResult> => {
  const session = authenticatedSession ?? (await steps.refreshSession().catch(() => ({ ok: false, token: '' })));
  if (!session.token) return { sessionOk: session.ok, profileOk: false, platformsOk: false };

  const profile = await steps.refreshProfile(session.token).catch(() => ({ ok: false, token: session.token }));
  const token = profile.token || session.token;
  const platformsOk = await steps.refreshPlatforms(token).catch(() => false);
  return { sessionOk: session.ok, profileOk: profile.ok, platformsOk };
};

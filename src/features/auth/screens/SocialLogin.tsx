/*
 * Draws one button for each social provider and a status line below them. A press passes its
 * provider to the sign-in hook, which also receives the component's props whole. The hook's state
 * then decides two things: which button shows a spinner, and whether the status line holds a hint
 * or the legal text.
 */
import { PRIVACY_URL, TERMS_URL } from '../../../config/outsideAddresses';
import { Spinner } from '../../../ui';
import { OutsideLink } from '../form/LegalConsent';
import type { GivenSession } from '../session/operatorSession';
import { browserHint, busyProvider, type SocialProvider } from '../session/socialSignIn';
import { useSocialSignIn } from '../session/useSocialSignIn';
import { AppleLoginIcon, FacebookLoginIcon, GoogleLoginIcon } from './socialIcons';

/**
 * The order here is the order on screen. `name` is both the visible text and the end of the
 * accessible label, and `Mark` gives way to the spinner while its provider is busy.
 */
const PROVIDERS: { provider: SocialProvider; name: string; Mark: () => React.ReactNode }[] = [
  { provider: 'google', name: 'Google', Mark: GoogleLoginIcon },
  { provider: 'facebook', name: 'Facebook', Mark: FacebookLoginIcon },
  { provider: 'apple', name: 'Apple', Mark: AppleLoginIcon },
];

type SocialLoginProps = { onLogin: (session: GivenSession) => void; onError: (message: string) => void };

export const SocialLogin = (props: SocialLoginProps) => {
  const { state, signIn } = useSocialSignIn(props);
  // An empty hint brings the legal text back, because both share the status line.
  const hint = browserHint(state);
  // This is one value for the whole group, so at most one button is marked busy, and none is
  // disabled.
  const busy = busyProvider(state);

  return (
    <>
      <p className="or legend">Or continue with</p>
      <fieldset className="others" aria-label="Social login options">
        {PROVIDERS.map(({ provider, name, Mark }) => (
          // Not `Button` with `isBusy`, because a second press has to start the sign-in again.
          <button
            key={provider}
            type="button"
            className="btn"
            aria-label={`Continue with ${name}`}
            aria-busy={busy === provider}
            onClick={() => signIn(provider)}
          >
            {busy === provider ? <Spinner /> : <Mark />}
            {name}
          </button>
        ))}
      </fieldset>
      <p className="note others__more" role="status">
        {hint || (
          <>
            By signing up, you confirm that you agree to our{' '}
            <OutsideLink to={TERMS_URL}>{'Terms\u00a0of\u00a0Use'}</OutsideLink> and have read and understood our{' '}
            <OutsideLink to={PRIVACY_URL}>{'Privacy\u00a0Policy'}</OutsideLink>.
          </>
        )}
      </p>
    </>
  );
};

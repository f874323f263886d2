/*
 * Tells a visitor with a guest link that a browser cannot join, and hands a usable invite over to
 * the desktop program. The query string is read once and reduced to a code, which is empty if
 * there is none to use. That code then decides both the status text and whether the link to the
 * program appears.
 */
import { MonitorUp, VideoOff } from 'lucide-react';
import { useState } from 'react';
import { readInviteCode } from '../../bridge/guests/inviteCode';
import { Icon } from '../ui';
import { VisitorPage } from './VisitorPage';

export const productionInviteCodeFromGuestSearch = (search: string): string => {
  const query = new URLSearchParams(search);
  // An empty code falls through to inviteCode, but a filled one that readInviteCode rejects does
  // not: ?code=AB&inviteCode=ABCDEF12 gives an empty string.
  return readInviteCode(query.get('code') || query.get('inviteCode') || '') ?? '';
};

const ASK_THE_HOST = 'Ask the host for a current production invite code or direct production-join link.';

const statusOf = (code: string, search: string): { title: string; text: string } => {
  if (code)
    return {
      title: 'Open this production invite in VarNelo Studio',
      text: 'To join, sign in to VarNelo Studio for desktop and open the invite there.',
    };
  // Reached only without a usable code. The mere presence of invite counts, even with no value.
  const isLegacy = new URLSearchParams(search).has('invite');
  return {
    title: isLegacy ? 'This legacy guest link is not a production invitation' : 'A production invite code is required',
    text: ASK_THE_HOST,
  };
};

/** The page behind a guest link in a browser. Guests can only join with the desktop program. */
export const GuestRouteUnavailable = () => {
  // The initialiser runs on the first render only, so text and link keep describing the same
  // address.
  const [search] = useState(() => window.location.search);
  const code = productionInviteCodeFromGuestSearch(search);
  const { title, text } = statusOf(code, search);
  return (
    <VisitorPage
      aside="Guest access"
      title="Browser guest joining is unavailable"
      text="You cannot join from this page. Open your invite in VarNelo Studio."
    >
      <div className="visitor__status" role="status">
        <Icon of={VideoOff} />
        <div>
          <p>
            <strong>{title}</strong>
          </p>
          <p className="note">{text}</p>
        </div>
      </div>
      {code && (
        <a
          className="btn btn--main btn--l btn--wide"
          href={`varnelo-studio://production/join?code=${encodeURIComponent(code)}`}
        >
          <Icon of={MonitorUp} />
          Open in VarNelo Studio
        </a>
      )}
      <p className="note">Your camera and microphone have not been requested. No media is being sent.</p>
    </VisitorPage>
  );
};

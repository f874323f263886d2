import { MonitorUp, VideoOff } from 'lucide-react';
import { useState } from 'react';
import { readInviteCode } from '../../bridge/guests/inviteCode';
import { Icon } from '../ui';
import { VisitorPage } from './VisitorPage';

export const productionInviteCodeFromGuestSearch = (search: string): string => {
  const query = new URLSearchParams(search);
  return readInviteCode(query.get('code') || query.get('inviteCode') || '') ?? '';
};

const ASK_THE_HOST = 'Ask the host for a current production invite code or direct production-join link.';

const statusOf = (code: string, search: string): { title: string; text: string } => {
  if (code)
    return {
      title: 'Open this production invite in VarNelo Studio',
      text: 'Open the invite in the VarNelo desktop Studio, signed in, to join.',
    };
  const isLegacy = new URLSearchParams(search).has('invite');
  return {
    title: isLegacy ? 'This legacy guest link is not a production invitation' : 'A production invite code is required',
    text: ASK_THE_HOST,
  };
};

/** Where a guest lands whom somebody has invited: guests join with the desktop program. */
export const GuestRouteUnavailable = () => {
  const [search] = useState(() => window.location.search);
  const code = productionInviteCodeFromGuestSearch(search);
  const { title, text } = statusOf(code, search);
  return (
    <VisitorPage
      aside="Guest access"
      title="Browser guest joining is unavailable"
      text="This page cannot verify an invitation or connect your camera and microphone to the host. Access stays off so a local preview is never presented as a live connection."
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
          Open in Desktop Studio
        </a>
      )}
      <p className="note">Your camera and microphone have not been requested. No media is being sent.</p>
    </VisitorPage>
  );
};

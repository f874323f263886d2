/*
 * Sends a phone visitor to a computer or to the phone app. The address to copy and the texts
 * depend on whether the link has a join parameter, and the app link depends on the user agent.
 */
import { Copy, Smartphone } from 'lucide-react';
import { PHONE_APP_URLS } from '../config/outsideAddresses';
import { Button, Icon, useForAWhile } from '../ui';
import { VisitorPage } from './VisitorPage';

/**
 * A second copy within this time does not extend it, because the state is already on and its timer
 * keeps running.
 */
const COPIED_FOR_MS = 2500;

/**
 * Every user agent that does not name an Apple device gets the Google address.
 */
const appAddress = (): string =>
  /iphone|ipod|ipad/i.test(navigator.userAgent) ? PHONE_APP_URLS.apple : PHONE_APP_URLS.google;

/** Shown on a phone, which is too small for the Studio. */
export const StudioOnPhone = () => {
  const [isCopied, setCopied] = useForAWhile(COPIED_FOR_MS);
  const { origin, href, search } = window.location;
  const isInvited = new URLSearchParams(search).has('join');
  // An invited visitor needs the full address, since the origin alone would lose the join
  // parameter.
  const address = isInvited ? href : origin;
  const copy = () =>
    navigator.clipboard.writeText(address).then(
      () => setCopied(true),
      // The operator can still copy the address beside the button.
      () => {},
    );
  return (
    <VisitorPage
      title="The Studio works on a computer"
      text={
        isInvited
          ? 'Open this link on a computer to join.'
          : 'Open VarNelo Studio on a computer or a tablet to go live, host a webinar and mix your show.'
      }
    >
      <p className="visitor__address">
        <strong className="cut">{address.replace(/^https?:\/\//, '')}</strong>
        <Button icon={Copy} onClick={copy}>
          {isCopied ? 'Copied' : 'Copy link'}
        </Button>
      </p>
      <a className="btn btn--main btn--l btn--wide" href={appAddress()}>
        <Icon of={Smartphone} />
        Go live from the VarNelo app
      </a>
      {!isInvited && (
        <p className="note">
          Invited to a webinar or as a guest? Open the invite link you were sent - it works on a phone.
        </p>
      )}
    </VisitorPage>
  );
};

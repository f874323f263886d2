import { Check, Copy, Link } from 'lucide-react';
import { Button, copyTextToClipboard, IconButton } from '../../../ui';
import { Problem } from '../Problem';
import { useCopied } from '../room/useCopied';
import { useInviteLink } from '../room/useInviteLink';

/** The code in the link, for those who type it in. */
export const inviteCodeFromLink = (link: string): string =>
  (URL.parse(link)?.searchParams.get('code') ?? '').trim().toUpperCase();

/** The one way in for everybody. */
export const InviteSection = () => {
  const { link, isOpening, isCopied, error, copy, prompt } = useInviteLink();
  const code = inviteCodeFromLink(link);
  const copied = useCopied();
  return (
    <section className="webinar-invite" aria-label="Invite link">
      {link ? (
        <>
          <div className="webinar-invite__row">
            <span className="grow cut" title={link}>
              {link.replace(/^https?:\/\//, '')}
            </span>
            <Button size="s" icon={isCopied ? Check : Copy} isBusy={isOpening} data-tip="Copy the link" onClick={copy}>
              {isCopied ? 'Copied' : 'Copy'}
            </Button>
          </div>
          {code && (
            <div className="webinar-invite__row">
              <span className="legend">Invite code</span>
              <span className="grow webinar-invite__code">
                {code.slice(0, 4)} {code.slice(4)}
              </span>
              <IconButton
                icon={copied.isCopied() ? Check : Copy}
                label={copied.isCopied() ? 'Copied' : 'Copy the code'}
                onClick={() => copied.run(() => copyTextToClipboard(code))}
              />
            </div>
          )}
        </>
      ) : (
        <div className="webinar-invite__row">
          <span className="grow note">{isOpening ? 'Creating the link…' : 'No link yet'}</span>
          <Button size="s" kind="main" icon={Link} isBusy={isOpening} onClick={copy}>
            Create
          </Button>
        </div>
      )}
      <Problem text={error} />
      <p className="note">
        One link for everyone{code && ', or the code in the VarNelo app'}. People arrive as guests - give each one a
        role from their menu.
      </p>
      {prompt}
    </section>
  );
};

/*
 * Shows the webinar's link and the code taken from it, or a button that creates the link when
 * there is none. useInviteLink owns the link, its busy and copied states and its error, and its
 * copy action serves both "Create" and "Copy". The folded state lives in the webinar's folds
 * store, so the timer here and the section itself work on the same value. While folded, a copy
 * button stays in the section's head.
 */
import { Check, Copy, Link } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useStore } from '../../../store';
import { Button, copyTextToClipboard, IconButton } from '../../../ui';
import { linkWarning } from '../../guests';
import { useStudio } from '../../runtime';
import { useWebinar } from '../createWebinar';
import { Problem } from '../Problem';
import { useCopied } from '../room/useCopied';
import { useInviteLink } from '../room/useInviteLink';
import { Section } from '../workspace/Section';

/**
 * Also the time between two looks while the section is in use, so folding can come later than
 * this.
 */
const FOLDS_AFTER_MS = 10_000;

/** The invite code in a link, for people who type it. */
export const inviteCodeFromLink = (link: string): string =>
  (URL.parse(link)?.searchParams.get('code') ?? '').trim().toUpperCase();

/**
 * Splits the code after four characters to make it easier to read; copying takes it without the
 * space.
 */
const Code = ({ code }: { code: string }) => {
  const { isCopied, run } = useCopied();
  return (
    <div className="webinar-invite__row">
      <span className="legend">Invite code</span>
      <span className="grow webinar-invite__code">
        {code.slice(0, 4)} {code.slice(4)}
      </span>
      <IconButton
        icon={isCopied() ? Check : Copy}
        label={isCopied() ? 'Copied' : 'Copy the code'}
        onClick={() => run(() => copyTextToClipboard(code))}
      />
    </div>
  );
};

/** Folds the section away some time after a link was created, to make room for people, but not while it is in use. */
const useFoldAfterwards = (link: string) => {
  // Compares the link with the one of the last run. A link that is already there on mount equals
  // `known`, so only a change from no link to a link starts the timer.
  const { setFolded } = useWebinar().actions;
  const content = useRef<HTMLDivElement>(null);
  const known = useRef(link);
  useEffect(() => {
    const isNew = link !== '' && known.current === '';
    known.current = link;
    if (!isNew) return;
    // An interval instead of a timeout: if the pointer or the keyboard focus is inside after 10
    // seconds, nothing happens and the next look comes at 20 seconds. The first look that finds it
    // idle stops the interval and folds.
    const timer = setInterval(() => {
      if (content.current?.matches(':hover, :has(:focus-visible)')) return;
      clearInterval(timer);
      setFolded('invite', true);
    }, FOLDS_AFTER_MS);
    // Without this, a link that goes away or an unmounted panel would still fold the section
    // later.
    return () => clearInterval(timer);
  }, [link, setFolded]);
  return content;
};

/** The link of the webinar, and its code. */
export const InviteSection = () => {
  const { link, isOpening, isCopied, error, copy, prompt } = useInviteLink();
  const isFolded = useStore(useWebinar().folds, ({ invite }) => invite);
  const content = useFoldAfterwards(link);
  const code = inviteCodeFromLink(link);
  const isPlanned = useStudio((state) => Boolean(state.remoteProduction?.webinar?.scheduledFor));
  // Shown in the head only while the section is folded and a link exists, because the open section
  // has its own copy button.
  const ready = isFolded && link && (
    <>
      <span className="legend">Ready to share</span>
      <IconButton icon={isCopied ? Check : Copy} label={isCopied ? 'Copied' : 'Copy the link'} onClick={copy} />
    </>
  );
  return (
    <Section id="invite" title="Invite link" what="invite link" head={ready}>
      <div ref={content} className="webinar-invite">
        {link ? (
          <>
            <div className="webinar-invite__row">
              <span className="grow cut" title={link}>
                {link.replace(/^https?:\/\//, '')}
              </span>
              <Button
                size="s"
                icon={isCopied ? Check : Copy}
                isBusy={isOpening}
                data-tip="Copy the link"
                onClick={copy}
              >
                {isCopied ? 'Copied' : 'Copy'}
              </Button>
            </div>
            {code && <Code code={code} />}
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
        {linkWarning(link) && <p className="note">{linkWarning(link)}</p>}
        {link && !isPlanned && (
          <p className="note">This link works for 24 hours. For a later day, schedule the webinar.</p>
        )}
        <p className="note">
          One link for everyone{code && ', or the code in the VarNelo app'}. People arrive as guests - give each one a
          role from their menu.
        </p>
      </div>
      {prompt}
    </Section>
  );
};

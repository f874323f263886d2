/*
 * Leads the operator through joining in two steps: a code or link is resolved to a production,
 * then a name is given and the join starts. The session in the store carries the phase, the
 * message and the production found, while the typed code, the name and the cancel question are
 * local state. The second step appears only while the typed text still leads to the code in the
 * session. Closing during a lookup or a join asks first, because work is then in progress.
 */
import { Mic, Video } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { AppModal, Button, Dialog, Facts, TextField } from '../../ui';
import { displayNameOf } from '../account';
import { useCapture } from '../capture';
import { noContribution, useStudio } from '../runtime';
import { MICROPHONE_CHANNEL, useSound } from '../sound';
import { useContributor } from './createContributor';
import { hostOf, titleOf } from './figures';
import { NOTHING_TO_SEND } from './joinRefusal';
import { parseInviteCode } from './parseInviteCode';
import { useRefusal } from './useRefusal';

const LONGEST_LABEL = 80;
/**
 * The keys are exactly the two phases that count as busy, and the text is looked up by phase. A
 * further busy phase would need its own entry here.
 */
const CANCELLED = {
  joining: 'You are waiting for the host to admit you. Cancelling withdraws the request and closes this dialog.',
  resolving: 'This stops looking up the invite and closes this dialog.',
};

/**
 * Compares codes, not raw text, so another spelling of the same code, or a link that contains it,
 * still counts as the production found. The parser throws on text without a valid code, which
 * happens constantly while somebody types, so a failure just means no match.
 */
const leadsTo = (typed: string, inviteCode: string): boolean => {
  try {
    return parseInviteCode(typed) === inviteCode;
  } catch {
    return false;
  }
};

/** The dialog for joining another show: finds it by its code, then asks for a name for the picture. */
export const JoinProduction = ({ onClose }: { onClose: () => void }) => {
  const session = useStudio((state) => state.contributorSession);
  const { actions, lastName } = useContributor();
  const [invite, setInvite] = useState(session.inviteCode);
  const ownName = useStudio(({ user }) => displayNameOf(user));
  // The first name that is not empty wins: the one used last, then the account's display name,
  // then the default. This is only the starting value, so later changes to the account do not
  // overwrite what the operator types.
  const [label, setLabel] = useState(lastName() || ownName || noContribution.label);
  const isMuted = useStudio(({ channels }) => channels[MICROPHONE_CHANNEL]?.muted === true);
  const isUpright = useStudio(({ quality }) => quality.orientation === 'portrait');
  const { updateChannel } = useSound().actions;
  const { addCamera } = useCapture().actions;
  const [isCancelling, setCancelling] = useState(false);
  const { phase, message, inviteCode, production } = session;
  // A link that is opened while the dialog is open brings its own code.
  const [knownCode, setKnownCode] = useState(inviteCode);
  // Setting state during rendering makes React render again at once with the new code. Remembering
  // the known code keeps this from undoing the operator's typing: with ABC123 in the session,
  // typing XYZ789 stays, because the session's code has not changed. A new code from a link then
  // replaces the field once. An empty code is ignored, so a session without one does not clear the
  // field.
  if (inviteCode && inviteCode !== knownCode) {
    setKnownCode(inviteCode);
    setInvite(inviteCode);
  }
  const refusal = useRefusal(session.isOwnPhone);
  // These are the phases with an unfinished request. They lock the code field and turn closing
  // into a question.
  const isBusy = phase === 'resolving' || phase === 'joining';
  // The question is only about the step during which it was asked.
  if (isCancelling && !isBusy) setCancelling(false);
  // After the code has been changed, the production that was found no longer counts.
  const isFound = production !== null && (phase === 'ready' || phase === 'joining') && leadsTo(invite, inviteCode);

  const look = () => {
    // Enter reaches this without passing the button's disabled state, so the checks for a running
    // request and blank text are needed here too.
    if (!isBusy && invite.trim()) void actions.resolveContributionInvite(invite);
  };
  const lookByKey = (event: KeyboardEvent) => {
    // Once the production is found, Enter does not look it up again. After an edit to a different
    // code, `isFound` is false and Enter works again.
    if (event.key === 'Enter' && !isFound) look();
  };
  // While busy, this only opens the question, and the dialog stays. Otherwise it closes without
  // touching the session.
  const close = () => (isBusy ? setCancelling(true) : onClose());
  const cancel = () => {
    // The question closes first, so it is gone while the disconnect is still running.
    setCancelling(false);
    if (isBusy) void actions.disconnectProductionContribution();
  };

  return (
    <Dialog
      title="Join a production"
      note="Send Studio Vero securely to the production host."
      closeLabel="Close join production"
      className="join"
      onClose={close}
      foot={
        <>
          {isFound && !message && refusal && (
            <p className="note grow" role="status">
              {refusal}
              {refusal === NOTHING_TO_SEND && (
                <Button size="s" icon={Video} onClick={() => void addCamera()}>
                  Add my camera
                </Button>
              )}
            </p>
          )}
          <Button onClick={close}>Cancel</Button>
          {isFound && (
            <Button
              kind="main"
              disabled={refusal !== '' || !label.trim()}
              isBusy={phase === 'joining'}
              onClick={() => void actions.startProductionContribution(label)}
            >
              {phase === 'joining' ? 'Joining...' : 'Join production'}
            </Button>
          )}
        </>
      }
    >
      <div className="join__code">
        <TextField
          label="Invite code or direct link"
          placeholder="AB12CD34 or https://.../production/join?code=..."
          data-first-focus
          autoCapitalize="characters"
          autoComplete="off"
          spellCheck={false}
          disabled={isBusy}
          error={message}
          value={invite}
          onChange={setInvite}
          onKeyDown={lookByKey}
        />
        <Button
          {...(!isFound && { kind: 'main' })}
          disabled={phase === 'joining' || !invite.trim()}
          isBusy={phase === 'resolving'}
          onClick={look}
        >
          {isFound ? 'Resolve again' : 'Continue'}
        </Button>
      </div>
      {isFound && (
        <>
          <Facts facts={{ Production: titleOf(session), 'Hosted by': hostOf(session) }} />
          <TextField
            label="Your name in the show"
            maxLength={LONGEST_LABEL}
            disabled={isBusy}
            value={label}
            onChange={setLabel}
          />
          <p className="note">
            Studio sends the composed Vero output and Master Mix. Destinations remain under the host’s control.
          </p>
          {isUpright && <p className="note">You send an upright picture. For a usual show, choose 16:9 first.</p>}
          <p className="note">
            You will not hear the show here. Call the host by phone: a call on this computer can get into the show.
          </p>
          {isMuted && (
            <p className="join__muted" role="status">
              Your microphone is muted.
              <Button size="s" icon={Mic} onClick={() => updateChannel(MICROPHONE_CHANNEL, { muted: false })}>
                Unmute
              </Button>
            </p>
          )}
        </>
      )}
      {isBusy && (
        <AppModal
          open={isCancelling}
          title="Cancel joining?"
          text={CANCELLED[phase]}
          onConfirm={cancel}
          onCancel={() => setCancelling(false)}
        />
      )}
    </Dialog>
  );
};

/*
 * Shows and changes who may invite this account, who is blocked, and whether broadcasts on the
 * user's phone are joined automatically. The calls go over the bridge through one helper, ask,
 * which tracks the busy state, picks the error text and replaces the rules with those in a
 * successful answer. Nothing is changed on the screen ahead of the answer. Automatic joining
 * combines two values, the account's setting from the service and a flag in this computer's
 * localStorage, and both must be on for the switch to show as on.
 */
import { X } from 'lucide-react';
import { type FormEvent, type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import type { InviteSettingsAnswer } from '../../../bridge/guests/inviteSettings';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { Button, IconButton, PickList, Row, RowKeys, Setting, Switch, TextField } from '../../ui';
import { joinsPhoneFromHere, setJoinsPhoneFromHere } from '../contributor';
import { INVITE_MODES, type InvitePerson, type InviteRules, readInviteRules } from './inviteRules';

const NOT_SAVED = 'Your choice could not be saved. Try again.';
const LONGEST_NAME = 254;

type Host = VarNeloBridge['inviteSettings'];
/**
 * Gives undefined instead of a promise when the bridge or the method is not there; ask treats that
 * as a failure.
 */
type Ask = () => Promise<InviteSettingsAnswer | undefined> | undefined;

/** The rules as the service last reported them; undefined until its first answer. */
const useInviteRules = (host: Host) => {
  const [rules, setRules] = useState<InviteRules>();
  // Starts as true, so change refuses presses until the first load has ended.
  const [isBusy, setBusy] = useState(true);
  const [error, setError] = useState('');
  // Resolves to true only for an answer that is ok, and does not reject when the promise from the
  // call does. After a failure the earlier rules stay on the screen.
  const ask = async (call: Ask, failed: string): Promise<boolean> => {
    setBusy(true);
    // A rejected promise and a missing method both end as undefined here, so the lines below need
    // only one failure path.
    const answer = await call()?.catch(() => undefined);
    setBusy(false);
    // The service's own message comes first; the caller's text is used when there is no answer or
    // its message is empty.
    setError(answer?.ok ? '' : answer?.message || failed);
    if (answer?.ok) setRules(readInviteRules(answer.settings));
    return answer?.ok === true;
  };
  /** Ignores a press while another change is under way, because the rules on the screen may be out of date. */
  const change = async (call: Ask, failed: string) => !isBusy && ask(call, failed);
  // Calls ask directly, not change, because the busy flag is already set before the first load and
  // change would refuse it.
  const load = () => ask(() => host?.load?.({}), 'Who can invite you could not be loaded.');
  // Lets the effect call the current load while its dependency list stays empty, so rules are
  // fetched on mount and not after each render.
  const loadFirst = useEffectEvent(load);
  useEffect(() => void loadFirst(), []);
  return { rules, isBusy, error, change, load };
};

type PeopleProps = {
  label: string;
  people: readonly InvitePerson[];
  keyOf: (person: InvitePerson) => ReactNode;
};

/**
 * The nickname is left out when it equals the name. The bdi element isolates each name's writing
 * direction, so a right-to-left name does not reorder the text around it.
 */
const People = ({ label, people, keyOf }: PeopleProps) => (
  <ul aria-label={label} className="page-list">
    {people.map((person) => (
      <Row
        key={person.id}
        name={<bdi>{person.name}</bdi>}
        more={person.nickname && person.nickname !== person.name ? `@${person.nickname}` : undefined}
      >
        <RowKeys>{keyOf(person)}</RowKeys>
      </Row>
    ))}
  </ul>
);

export const InviteRulesForm = ({ host }: { host: Host }) => {
  const { rules, isBusy, error, change, load } = useInviteRules(host);
  const [name, setName] = useState('');

  // Sends the trimmed name and clears the field only on success. After an error, or when another
  // change is still under way, the typed text stays for another try.
  const add = async (event: FormEvent) => {
    event.preventDefault();
    const identifier = name.trim();
    if (identifier && (await change(() => host?.allow?.({ identifier }), 'This person could not be added.')))
      setName('');
  };

  // Changes the account first and the local flag only if that succeeded, so a failed call leaves
  // both as they were. The answer is passed on because ask reads the new rules or the error from
  // it.
  const joinPhone = async (autoJoinOwnVero: boolean) => {
    const answer = await host?.setAutoJoinOwnVero?.({ autoJoinOwnVero });
    if (answer?.ok) setJoinsPhoneFromHere(localStorage, autoJoinOwnVero);
    return answer;
  };

  /** The account's own setting decides only for the phone. */
  const joinsHere = joinsPhoneFromHere(localStorage);

  return (
    <div className="invite-rules" aria-busy={isBusy}>
      <section>
        <h3>Who can invite you</h3>
        <p className="note">Invitations to join someone else's broadcast, sent to your username or email.</p>
        <PickList
          label="Who can invite you"
          picks={INVITE_MODES.map((mode) => ({ ...mode, isDisabled: !rules }))}
          picked={rules?.mode ?? null}
          onPick={(mode) => {
            // Picking the current mode again sends nothing.
            if (mode !== rules?.mode) void change(() => host?.setMode?.({ mode }), NOT_SAVED);
          }}
        />
      </section>
      {rules?.mode === 'list' && (
        <section>
          <form className="invite-rules__add" onSubmit={add}>
            <TextField
              label="Username or email of someone who may invite you"
              hideLabel
              placeholder="Username or email"
              autoComplete="off"
              maxLength={LONGEST_NAME}
              value={name}
              onChange={setName}
            />
            <Button type="submit" disabled={!name.trim()}>
              Add
            </Button>
          </form>
          {rules.allow.length === 0 && <p className="note">Nobody yet - add the people you want to hear from.</p>}
          <People
            label="People who can invite you"
            people={rules.allow}
            keyOf={({ id, name: called }) => (
              <IconButton
                icon={X}
                label={`Remove ${called}`}
                onClick={() => change(() => host?.disallow?.({ userId: id }), 'This person could not be removed.')}
              />
            )}
          />
        </section>
      )}
      {rules && rules.blocked.length > 0 && (
        <section>
          <h3>Blocked</h3>
          <People
            label="People you blocked"
            people={rules.blocked}
            keyOf={({ id }) => (
              <Button
                size="s"
                onClick={() => change(() => host?.unblock?.({ userId: id }), 'This person could not be unblocked.')}
              >
                Unblock
              </Button>
            )}
          />
        </section>
      )}
      <Setting
        name="Join my phone's broadcasts automatically"
        note="Your phone and this computer join each other's broadcasts without asking. This computer still asks if you record, have guests or have muted Vero, or were on air when your phone went live. When this is off, each asks first. Your other computers always ask."
      >
        <Switch
          label="Join my phone's broadcasts automatically"
          disabled={!rules}
          isOn={rules?.autoJoinOwnVero === true && joinsHere}
          onChange={(autoJoinOwnVero) => change(() => joinPhone(autoJoinOwnVero), NOT_SAVED)}
        />
      </Setting>
      {rules?.autoJoinOwnVero && !joinsHere && (
        <Setting
          name="Your phone joins this computer's broadcasts without asking"
          note="This is on for your account. When it is off, your phone asks first."
        >
          <Button onClick={() => change(() => joinPhone(false), NOT_SAVED)}>Turn off everywhere</Button>
        </Setting>
      )}
      {error && (
        <div className="settings__keys">
          <p className="field__error grow" role="alert">
            {error}
          </p>
          {!rules && (
            <Button isBusy={isBusy} onClick={load}>
              Try again
            </Button>
          )}
        </div>
      )}
    </div>
  );
};

/**
 * Without the bridge the host is undefined, each call counts as failed, and the form shows the
 * loading error with "Try again".
 */
export const InviteSettings = () => <InviteRulesForm host={window.varnelo?.inviteSettings} />;

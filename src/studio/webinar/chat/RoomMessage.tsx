/*
 * Draws one message of the room with its reactions and a picker for adding more. The picker and
 * the reactions already given both call reactToMessage, which toggles: the same press adds the
 * host's reaction or takes it back. The new state returns through the `message` prop, so nothing
 * is kept here.
 */
import { SmilePlus } from 'lucide-react';
import { memo } from 'react';
import type { WebinarMessage } from '../../../../bridge/guests/production';
import { classes, IconButton, usePopover } from '../../../ui';
import { useWebinar } from '../createWebinar';
import { PersonFace } from '../people/PersonFace';
import { isOfHost, MESSAGE_REACTIONS, messageReactionEmoji } from './roomTalk';

const Picker = ({ message }: { message: WebinarMessage }) => {
  const { reactToMessage } = useWebinar().actions;
  // Names of the reactions that the host has given, to show their buttons as pressed. A message
  // may come without a list of reactions.
  const given = new Set((message.reactions ?? []).filter(isOfHost).map(({ reaction }) => reaction));
  const { buttonProps, popover } = usePopover('React to this message', (close) => (
    <div className="reactions">
      {Object.entries(MESSAGE_REACTIONS).map(([name, emoji]) => (
        <button
          key={name}
          type="button"
          className="icon-btn"
          aria-label={`React with ${name}`}
          aria-pressed={given.has(name)}
          onClick={() => {
            close();
            // The promise can be dropped because reactToMessage handles a failed request itself,
            // by reading the chat again.
            void reactToMessage(message.id, name);
          }}
        >
          {emoji}
        </button>
      ))}
    </div>
  ));
  return (
    <>
      <IconButton icon={SmilePlus} label="React to this message" {...buttonProps} />
      {popover}
    </>
  );
};

/** A message in the room, with the reactions to it. */
export const RoomMessage = memo(({ message }: { message: WebinarMessage }) => {
  // `memo` compares the message by identity, so a changed message must be a new object.
  // reactToMessage copies the one it changes and leaves the others as they are.
  const { reactToMessage } = useWebinar().actions;
  const { id, sender, body, reactions = [] } = message;
  const isHost = sender.role === 'owner';
  // Uses `||` so that an empty name also gets the fallback.
  const name = sender.name || (isHost ? 'Host' : 'Guest');
  return (
    <li className={classes('msg said', isHost && 'msg--own')}>
      <PersonFace name={name} pictureUrl={sender.pictureUrl || null} />
      <div className="said__words">
        <b title={name}>
          <bdi>{name}</bdi>
        </b>{' '}
        {isHost && <span className="legend">Host</span>} <bdi>{body}</bdi>
        {reactions.length > 0 && (
          <div className="reactions">
            {reactions.map((one) => {
              // Names give "Ann, Bo", and without them the count stands in, as in "3 - click to
              // add yours". That also happens just after a press, since toggleReaction builds its
              // entry without names.
              const who = one.names?.join(', ') || one.count;
              return (
                <button
                  key={one.reaction}
                  type="button"
                  className="reactions__given"
                  aria-pressed={isOfHost(one)}
                  data-tip={`${who}${isOfHost(one) ? ' - yours, click to take it off' : ' - click to add yours'}`}
                  onClick={() => reactToMessage(id, one.reaction)}
                >
                  {messageReactionEmoji(one.reaction)} {one.count}
                </button>
              );
            })}
          </div>
        )}
      </div>
      <Picker message={message} />
    </li>
  );
});

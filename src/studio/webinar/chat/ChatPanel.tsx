/*
 * Shows the messages and questions of an open webinar in two tabs, and a hint in their place while
 * the room is closed. Both tabs read the shared `talk` store and change it through the webinar's
 * actions, so requests to the service are made there. Messages go through chatTimeline, which can
 * mix in comments from the live destinations, and questions go through orderQuestions. The
 * selected tab is in the shared store, so code elsewhere can switch it, while the chosen source
 * and the held order of questions last only as long as their component is mounted.
 */
import { MessageSquare } from 'lucide-react';
import { type FocusEvent, useEffect, useState } from 'react';
import type { QuestionStatus, WebinarQuestion } from '../../../../bridge/guests/production';
import { useStore } from '../../../store';
import { Badge, Button, EmptyState, Segments, Tabs } from '../../../ui';
import { ChatMessageRow, ComposeLine, chatItemKey, useDraft } from '../../chat';
import { isWebinarOpen } from '../../guests';
import { useStudio } from '../../runtime';
import { useWebinar } from '../createWebinar';
import { Problem } from '../Problem';
import { PersonFace } from '../people/PersonFace';
import { useSetting } from '../useSetting';
import { RoomMessage } from './RoomMessage';
import { type ChatSource, chatTimeline, orderQuestions } from './roomTalk';
import { countOpenQuestions } from './talkCounts';

const LONGEST_MESSAGE = 2000;
/**
 * The values must be those of ChatSource, because the chosen one goes straight to chatTimeline.
 */
const SOURCES = [
  { value: 'all', label: 'All' },
  { value: 'webinar', label: 'Webinar' },
  { value: 'vero', label: 'Vero' },
] as const;

const ChatRoom = () => {
  const { talk, actions } = useWebinar();
  const messages = useStore(talk, (now) => now.messages);
  const isLive = useStudio((state) => state.isVero);
  const audience = useStudio((state) => state.chatData);
  // Stays as chosen while the switch is hidden, so the same source applies again when the
  // destinations are back.
  const [chosen, setSource] = useState<ChatSource>('all');
  const draft = useDraft('webinar', actions.writeToRoom);
  // Without live destinations the switch is hidden, so a remembered 'vero' would hide the room's
  // own messages with no way to get them back.
  const source = isLive ? chosen : 'webinar';
  // The oldest come first here. The list below reverses them, so the newest message is at the top.
  const items = chatTimeline(messages, audience, source);
  // biome-ignore lint/correctness/useExhaustiveDependencies: messages that arrive while this is open count as seen.
  useEffect(() => actions.markChatSeen(), [actions, messages, audience]);
  return (
    <>
      {isLive && <Segments label="Which comments" options={SOURCES} value={chosen} onChange={setSource} />}
      <div
        className="panel__body chat scroll"
        role="log"
        aria-label="Webinar messages"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it.
        tabIndex={0}
      >
        {items.length > 0 ? (
          <ol>
            {items
              .toReversed()
              .map((item) =>
                item.kind === 'vero' ? (
                  <ChatMessageRow key={chatItemKey(item.message)} message={item.message} />
                ) : (
                  <RoomMessage key={item.message.id} message={item.message} />
                ),
              )}
          </ol>
        ) : (
          <EmptyState
            icon={MessageSquare}
            title="No messages yet"
            text={
              source === 'vero'
                ? 'Comments from your live destinations appear here.'
                : 'Say hello - everyone in the room sees it.'
            }
          />
        )}
      </div>
      <ComposeLine
        label="Message everyone in the room"
        sendLabel="Send"
        placeholder="Message everyone"
        canWrite
        longest={LONGEST_MESSAGE}
        draft={draft}
      />
    </>
  );
};

/**
 * As a Record over QuestionStatus, this fails to compile if a status is added without its word.
 */
const STATUS_WORDS: Record<QuestionStatus, string> = { open: 'Open', answered: 'Answered', dismissed: 'Dismissed' };

/**
 * The status shown comes from the store, which changes only when the questions are read again
 * after the service has accepted the new status. A refused change leaves the question as it was,
 * with the error under its buttons.
 */
const Question = ({ question }: { question: WebinarQuestion }) => {
  const { setQuestionStatus } = useWebinar().actions;
  const { id, asker, body, upvotes, status } = question;
  const { isSaving, error, set } = useSetting((next: QuestionStatus) => setQuestionStatus(id, next));
  const name = asker.name || 'Guest';
  return (
    <li className="question" data-status={status}>
      <p className="question__asker">
        <PersonFace name={name} pictureUrl={null} />
        <bdi>{name}</bdi>
      </p>
      <p>
        <bdi>{body}</bdi>
      </p>
      <p className="legend">
        ▲ {upvotes} · {STATUS_WORDS[status]}
      </p>
      <div className="people__actions">
        {status === 'open' ? (
          <>
            <Button
              size="s"
              disabled={isSaving}
              aria-label={`Mark “${body}” as answered`}
              onClick={() => set('answered')}
            >
              Mark as answered
            </Button>
            <Button
              size="s"
              disabled={isSaving}
              aria-label={`Dismiss “${body}”`}
              data-tip="The room no longer sees it"
              onClick={() => set('dismissed')}
            >
              Dismiss
            </Button>
          </>
        ) : (
          <Button size="s" disabled={isSaving} aria-label={`Reopen “${body}”`} onClick={() => set('open')}>
            Reopen
          </Button>
        )}
      </div>
      <Problem text={error} />
    </li>
  );
};

/** The list keeps its order while the pointer is on it or a button in it has the focus. */
const Questions = () => {
  const asked = useStore(useWebinar().talk, (now) => now.questions);
  // The ids in the order shown when the hold began, or undefined while the list may sort itself.
  const [held, setHeld] = useState<readonly string[]>();
  // With `held` as ['q1', 'q2'], a new q3 gets place 2 and goes below them, and q1 stays at 0 even
  // once it is answered. Without `held`, the answered q1 would drop below the open questions.
  const questions = orderQuestions(asked, held);
  // Keeps an order that is already held. Pressing a button brings both a pointer and a focus
  // event, and the second must not replace the first order.
  const hold = () => setHeld((before) => before ?? questions.map(({ id }) => id));
  const letGo = () => setHeld(undefined);
  /** A pressed button loses the focus, and the pointer may be on the next one already. */
  const leave = ({ currentTarget, relatedTarget }: FocusEvent) => {
    // `contains` covers focus that moves between two buttons of the list. It is false for null,
    // when nothing else takes the focus, and then the pointer decides.
    if (!currentTarget.contains(relatedTarget) && !currentTarget.matches(':hover')) letGo();
  };
  // Must stay below the hooks, which React needs in the same order on each render.
  if (questions.length === 0)
    return <EmptyState title="No questions yet" text="Questions from the room appear here, the most wanted first." />;
  return (
    <ul className="panel__body scroll" onPointerEnter={hold} onPointerLeave={letGo} onFocus={hold} onBlur={leave}>
      {questions.map((question) => (
        <Question key={question.id} question={question} />
      ))}
    </ul>
  );
};

/** The chat and the questions of the room. */
export const ChatPanel = () => {
  const { talk, actions } = useWebinar();
  const view = useStore(talk, (now) => now.view);
  const isOpen = useStudio(isWebinarOpen);
  const openQuestions = useStore(talk, countOpenQuestions);
  // `what` ends the sentence below, as in "the people you let in chat here", so both variants must
  // fit after those words.
  const [title, what] =
    view === 'chat'
      ? ['Chat opens with the room', 'chat here']
      : ['Q&A opens with the room', 'ask their questions here'];
  return (
    <div className="chat-view">
      <Tabs
        className="chat-view__rooms"
        label="Chat and questions"
        tabs={[
          { id: 'chat', label: 'Chat' },
          { id: 'qa', label: 'Q&A', badge: openQuestions > 0 && <Badge>{openQuestions}</Badge> },
        ]}
        selected={view}
        onSelect={actions.showTalk}
      />
      {!isOpen && <EmptyState title={title} text={`When the webinar starts, the people you let in ${what}.`} />}
      {isOpen && (view === 'chat' ? <ChatRoom /> : <Questions />)}
    </div>
  );
};

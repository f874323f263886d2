/*
 * Keeps the live talk of each production in memory: messages with their reactions, questions with
 * their votes, room-wide reactions and the talking name. Nearly every call goes through one lookup
 * that creates a production's entry on first use, so no opening step is needed. Stored messages
 * and questions are changed in place or appended to capped lists, and callers get them back in a
 * converted form. Refused input throws before anything is stored. An entry stays until it is
 * forgotten, and a restart of the process loses them all.
 */
import { newId } from '../accounts/accounts';
import { asText } from '../http/fields';
import { Refusal } from '../http/refusal';

/**
 * Longer text is cut to this length, not refused. It counts UTF-16 units, so many emoji take two
 * or more.
 */
const LONGEST_TEXT = 2000;
const MOST_MESSAGES = 300;
const MOST_QUESTIONS = 200;
/** Limited, because everybody in the room reads each message. */
const MOST_WRITTEN = { messages: 10, withinMs: 10_000 };
const COUNTED_FOR_MS = 60_000;
/** A known word such as "clap", or an emoji, which may have several parts. */
const REACTION =
  /^([a-z]{1,16}|[\p{Extended_Pictographic}\p{Regional_Indicator}][\p{Emoji_Component}\p{Extended_Pictographic}]{0,15})$/u;
const STATUSES = ['open', 'answered', 'dismissed'] as const;

type Person = { userId: string; name: string; role: 'owner' | 'guest'; pictureUrl: string };
/**
 * `reactions` maps each reaction to the ids of the users who gave it.
 */
type Message = { id: string; createdAt: string; sender: Person; body: string; reactions: Map<string, string[]> };
type Question = {
  id: string;
  asker: Person;
  body: string;
  /**
   * User ids, each at most once. The asker is the first.
   */
  voters: string[];
  status: (typeof STATUSES)[number];
};
type Talk = {
  talking: string;
  messages: Message[];
  questions: Question[];
  reactions: { reaction: string; at: string }[];
};

const readText = (given: unknown): string => {
  const text = asText(given).slice(0, LONGEST_TEXT);
  if (!text) throw new Refusal(400, 'Write something first.');
  return text;
};
const isSameQuestion = (one: string, other: string): boolean => one.toLowerCase() === other.toLowerCase();

/**
 * Chat, questions and reactions of webinar rooms. A hundred people may react every second, so nothing is written to
 * disk.
 */
export const createRoomChat = () => {
  const talks = new Map<string, Talk>();
  // Even a plain read stores an empty talk for an id that is new here. The returned object is the
  // stored one, so changes to it last.
  const of = (productionId: string): Talk => {
    const talk = talks.get(productionId) ?? { talking: '', messages: [], questions: [], reactions: [] };
    talks.set(productionId, talk);
    return talk;
  };
  // A Map would become `{}` in JSON, so the reactions are turned into a list.
  const shownMessage = ({ reactions, ...message }: Message) => ({
    ...message,
    reactions: [...reactions].map(([reaction, by]) => ({ reaction, by, count: by.length })),
  });
  // Shows how many voted, but not who.
  const shownQuestion = ({ voters, ...question }: Question) => ({ ...question, upvotes: voters.length });

  return {
    /** All messages, or those after the given one. */
    messages: (productionId: string, after = '') => {
      const { messages } = of(productionId);
      // With five messages and the id of the third, `findIndex` gives 2 and the last two are
      // returned. An id that is unknown, or has already dropped out of the list, gives -1, so the
      // slice starts at 0 and returns everything.
      return messages.slice(messages.findIndex(({ id }) => id === after) + 1).map(shownMessage);
    },
    write: (productionId: string, sender: Person, body: unknown) => {
      const talk = of(productionId);
      const isRecent = ({ createdAt }: Message) => Date.now() - Date.parse(createdAt) < MOST_WRITTEN.withinMs;
      const own = talk.messages.filter((message) => message.sender.userId === sender.userId && isRecent(message));
      // Guests only: with ten messages in the last ten seconds, the eleventh is refused. The owner
      // is not limited.
      if (sender.role === 'guest' && own.length >= MOST_WRITTEN.messages)
        throw new Refusal(429, 'You are sending messages too fast. Wait a moment, then try again.');
      const createdAt = new Date().toISOString();
      const message: Message = { id: newId(), createdAt, sender, body: readText(body), reactions: new Map() };
      // Appends first and then keeps the newest 300, so the 301st message pushes out the oldest.
      talk.messages = [...talk.messages, message].slice(-MOST_MESSAGES);
      return shownMessage(message);
    },
    /** The same reaction again takes it back. */
    reactTo: (productionId: string, messageId: string, reaction: string, by: string) => {
      const message = of(productionId).messages.find(({ id }) => id === messageId);
      if (!message) throw new Refusal(404, 'This message was not found.');
      const before = message.reactions.get(reaction) ?? [];
      // Builds a new list: with voters a and b, a second reaction by b leaves only a. When the
      // last one goes, the entry is deleted, so no reaction is shown with a count of 0.
      const after = before.includes(by) ? before.filter((other) => other !== by) : [...before, by];
      if (after.length > 0) message.reactions.set(reaction, after);
      else message.reactions.delete(reaction);
      return shownMessage(message);
    },

    /** The questions with the most votes come first. */
    questions: (productionId: string) =>
      of(productionId)
        .questions.toSorted((a, b) => b.voters.length - a.voters.length)
        .map(shownQuestion),
    /** Asking a question that is already there adds a vote to it. */
    ask: (productionId: string, asker: Person, given: unknown) => {
      const talk = of(productionId);
      const body = readText(given);
      // Only open questions match, ignoring case. Asking an answered or dismissed one again
      // creates a new question with one vote.
      const known = talk.questions.find((one) => one.status === 'open' && isSameQuestion(one.body, body));
      if (known && !known.voters.includes(asker.userId)) known.voters.push(asker.userId);
      const question: Question = known ?? { id: newId(), asker, body, voters: [asker.userId], status: 'open' };
      if (!known) talk.questions = [...talk.questions, question].slice(-MOST_QUESTIONS);
      return shownQuestion(question);
    },
    setStatus: (productionId: string, questionId: string, given: unknown) => {
      const question = of(productionId).questions.find(({ id }) => id === questionId);
      const status = STATUSES.find((known) => known === given);
      // An unknown status is refused in the same way as an unknown question. Any known status may
      // follow any other, so a question can be opened again.
      if (!question || !status) throw new Refusal(404, 'This question was not found.');
      question.status = status;
      return shownQuestion(question);
    },

    react: (productionId: string, given: unknown): void => {
      const reaction = asText(given);
      if (!REACTION.test(reaction)) throw new Refusal(400, 'A reaction is a word or an emoji.');
      of(productionId).reactions.push({ reaction, at: new Date().toISOString() });
    },
    reactions: (productionId: string) => {
      const talk = of(productionId);
      // Old reactions are dropped here, when somebody reads them. One that is exactly a minute old
      // no longer counts.
      talk.reactions = talk.reactions.filter(({ at }) => Date.now() - Date.parse(at) < COUNTED_FOR_MS);
      const counts = new Map<string, number>();
      for (const { reaction } of talk.reactions) counts.set(reaction, (counts.get(reaction) ?? 0) + 1);
      return { counts: Object.fromEntries(counts), recent: talk.reactions };
    },
    // Looks the talk up directly, so that asking does not create an entry.
    talkingIn: (productionId: string): string => talks.get(productionId)?.talking ?? '',
    setTalking: (productionId: string, name: string): void => {
      of(productionId).talking = name;
    },
    forget: (productionId: string): void => {
      talks.delete(productionId);
    },
  };
};

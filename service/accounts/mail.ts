import { Refusal } from '../http/refusal';

export type Letter = { to: string; text: string /** What the reader types into the Studio. */; code: string };

/** Prints codes in the terminal, where a larger service would send e-mails and text messages. */
export const createMail = () => {
  const readers = new Set<(letter: Letter) => void>();
  let isDown = false;
  return {
    setDown: (given: boolean): void => {
      isDown = given;
    },
    send: (letter: Letter): void => {
      if (isDown) throw new Refusal(503, 'The code could not be sent. Please try again later.', { code: 'NOT_SENT' });
      console.log(`To ${letter.to}: ${letter.text} ${letter.code}`);
      for (const reader of readers) reader(letter);
    },
    onLetter: (reader: (letter: Letter) => void): void => {
      readers.add(reader);
    },
  };
};
export type Mail = ReturnType<typeof createMail>;

/** No answer, or the answer of a gateway that cannot reach the server. */
const SILENCE = [0, 502, 503, 504];

/** Whether the server itself did not answer. The request may have succeeded, or may succeed when repeated. */
export const isSilence = (status: number | undefined): boolean => status !== undefined && SILENCE.includes(status);

export class SilentServer extends Error {
  /** What somebody has answered in plain text, perhaps a gateway in the server's place. */
  readonly words: string;

  constructor(message: string, words = '') {
    super(message);
    this.words = words;
  }
}

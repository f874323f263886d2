/** No answer, or that of a gateway whose server is away. */
const SILENCE = [0, 502, 503, 504];

/** Whether the server itself has said nothing. What it was asked may work a moment later, or have been done. */
export const isSilence = (status: number | undefined): boolean => status !== undefined && SILENCE.includes(status);

export class SilentServer extends Error {}

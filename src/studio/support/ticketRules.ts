/**
 * Holds the limits of a support ticket and checks typed fields and chosen files against them. The
 * form check returns messages by field, while the file check returns the files it took plus one
 * message; both report problems as values and keep no state. The views import several of the same
 * limits for their counters and length caps, so changing a number here moves the check and the
 * screen together.
 */
export const TICKET_CATEGORIES = [
  'Bug Report',
  'Payment Issue',
  'Account Issue',
  'Marketing',
  'Feature Request',
  'Other',
];
export const TICKET_PRODUCTS = [
  { value: 'Mobile', label: 'Mobile' },
  { value: 'Desktop / Studio', label: 'Desktop / Studio' },
  { value: 'All', label: 'All of them' },
] as const;
export type TicketProduct = (typeof TICKET_PRODUCTS)[number]['value'];

export const LONGEST_MESSAGE = 1000;
const SHORTEST_MESSAGE = 4;
export const SHORTEST_REPLY = 2;
export const LONGEST_NAME = 50;
export const LONGEST_EMAIL = 254;
export const MOST_SCREENSHOTS = 4;
/**
 * In bytes, 5,242,880. The error text below and the note in the form spell out "5 MB" by hand, so
 * they have to change along with this number.
 */
const LARGEST_SCREENSHOT = 5 * 1024 * 1024;

export type TicketFields = { fullName: string; email: string; category: string; message: string };
export type TicketErrors = Partial<Record<keyof TicketFields, string>>;

/**
 * Checks the rough shape only: one @, no white space, and a dot with text on both sides after the
 * @. "ines@pier9" fails for want of that dot.
 */
const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

const nameError = (name: string): string | undefined => {
  if (!name) return 'Enter your name';
  return name.length > LONGEST_NAME ? `Full Name must be at most ${LONGEST_NAME} characters` : undefined;
};
const emailError = (email: string): string | undefined => {
  if (email.length > LONGEST_EMAIL) return `Email must be at most ${LONGEST_EMAIL} characters`;
  return EMAIL.test(email) ? undefined : 'Invalid email';
};
const messageError = ({ length }: string): string | undefined => {
  if (length < SHORTEST_MESSAGE) return `Message must be at least ${SHORTEST_MESSAGE} characters`;
  return length > LONGEST_MESSAGE ? `Message must be at most ${LONGEST_MESSAGE} characters` : undefined;
};

/** The errors by field. Empty if the ticket can be sent. */
export const validateTicketForm = ({ fullName, email, category, message }: TicketFields): TicketErrors => {
  // Typed text is measured without its outer blanks, so "abc   " counts as 3 characters and is too
  // short.
  const errors = {
    fullName: nameError(fullName.trim()),
    email: emailError(email.trim()),
    category: TICKET_CATEGORIES.includes(category) ? undefined : 'Select a ticket category',
    message: messageError(message.trim()),
  };
  // Without this filter a valid ticket would still have four keys holding undefined, and the
  // result would not be empty.
  return Object.fromEntries(Object.entries(errors).filter(([, error]) => error !== undefined));
};

export type ScreenshotType = 'image/png' | 'image/jpeg';
/**
 * MIME types and bare extensions share one map, so a single lookup serves both. "shot.JPG" without
 * a type is looked up as "jpg" and gives image/jpeg, but a filled type outranks the name:
 * "shot.png" of type image/webp is refused.
 */
const TYPES = new Map<string, ScreenshotType>([
  ...(['image/png', 'png'] as const).map((name) => [name, 'image/png'] as const),
  ...(['image/jpeg', 'image/jpg', 'jpeg', 'jpg'] as const).map((name) => [name, 'image/jpeg'] as const),
]);

/** Some systems give files no type. Then the extension decides. */
export const screenshotMimeType = ({ name, type }: Pick<File, 'name' | 'type'>): ScreenshotType | undefined =>
  TYPES.get((type || name.slice(name.lastIndexOf('.') + 1)).toLowerCase());

export type AcceptedFile = { file: File; type: ScreenshotType };

/** Accepts files until the limit, or until the first one that cannot be sent. */
export const acceptScreenshots = (
  chosen: number,
  files: readonly File[],
): { accepted: AcceptedFile[]; error: string } => {
  const accepted: AcceptedFile[] = [];
  // With 3 already chosen, only the first new file is looked at, and the rest are dropped without
  // an error. Math.max matters if chosen exceeds the limit: a negative end would make slice count
  // from the back.
  for (const file of files.slice(0, Math.max(0, MOST_SCREENSHOTS - chosen))) {
    const type = screenshotMimeType(file);
    // Files taken before the bad one are still returned, so the caller has to use both accepted
    // and error.
    if (!type) return { accepted, error: 'Attachments must be PNG or JPEG images.' };
    if (file.size > LARGEST_SCREENSHOT) return { accepted, error: 'Each attachment must be 5 MB or smaller.' };
    accepted.push({ file, type });
  }
  return { accepted, error: '' };
};

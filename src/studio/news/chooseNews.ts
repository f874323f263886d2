export type NewsName = 'update' | 'notes' | 'announcement';
/** `isAsked`: the operator has opened it. */
export type ShownNews = { name: NewsName; isAsked: boolean };

type Moment = {
  shown: ShownNews | undefined;
  /** The most important first. */
  waiting: readonly NewsName[];
  isAtWork: boolean;
  /** Something else asks the operator, or covers the Studio. */
  isDialogOpen: boolean;
  isTyping: boolean;
};

/** One piece of news at a time, never over a show, and never under typing hands. */
export const chooseNews = ({ shown, waiting, isAtWork, isDialogOpen, isTyping }: Moment): ShownNews | undefined => {
  if (isAtWork) return shown?.isAsked && shown.name === 'notes' ? shown : undefined;
  if (shown) return shown;
  const [name] = waiting;
  return name && !isDialogOpen && !isTyping ? { name, isAsked: false } : undefined;
};

export type NewsName = 'update' | 'notes' | 'announcement';
/** `isAsked`: the operator opened it. */
export type ShownNews = { name: NewsName; isAsked: boolean };

type Moment = {
  shown: ShownNews | undefined;
  /** The most important first. */
  waiting: readonly NewsName[];
  isAtWork: boolean;
  /** The operator has just pressed something, or a dialog, a menu or the start-up cover is in front. */
  isBusy: boolean;
  isTyping: boolean;
};

/** Shows one piece of news at a time, and opens none during a show or while the operator types. */
export const chooseNews = ({ shown, waiting, isAtWork, isBusy, isTyping }: Moment): ShownNews | undefined => {
  if (isAtWork) return shown?.isAsked && shown.name === 'notes' ? shown : undefined;
  if (shown) return shown;
  const [name] = waiting;
  return name && !isBusy && !isTyping ? { name, isAsked: false } : undefined;
};

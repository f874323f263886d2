import type { Question } from '../../shell/index';

/** Asks the operator whether to open a profile that another computer seems to use. Only they can know. */
export const mayOpenHere = async (computer: string, ask: (question: Question) => Promise<boolean>) => {
  const text = [
    `Studio may still be open on “${computer}”. Close it there first, or the two overwrite each other's work.`,
    `If “${computer}” is an old name of this computer, choose "Open here".`,
  ].join('\n\n');
  console.log(text);
  return ask({ title: 'VarNelo Studio', text, yes: 'Open here', no: 'Cancel' });
};

import type { Question } from '../../shell/index';

/** Whether the Studio may open with a profile that another computer seems to use. Nobody else can know. */
export const mayOpenHere = async (computer: string, ask: (question: Question) => Promise<boolean>) => {
  const text = [
    `The Studio was not closed on the computer “${computer}”.`,
    'If it is still open there, close it first: two Studios would overwrite what the other one saves.',
    'If this computer had that name before, open it here.',
  ].join('\n\n');
  console.log(text);
  return ask({ title: 'VarNelo Studio', text, yes: 'Open here', no: 'Cancel' });
};

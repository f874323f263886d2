import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Computer } from './studio';

/** Replaces the desktop's file dialogs, and answers at once. Until a file is chosen, they close without an answer. */
export const answerFileDialogs = ({ home }: Computer) => {
  const folder = join(home, 'programs');
  const answer = join(folder, 'answer');
  const asked = join(folder, 'asked');
  mkdirSync(folder);
  const reset = () => {
    for (const file of [answer, asked]) writeFileSync(file, '');
  };
  reset();
  const script = ['#!/bin/sh', `echo "$@" >> '${asked}'`, `[ -s '${answer}' ] && exec cat '${answer}'`, 'exit 1', ''];
  writeFileSync(join(folder, 'zenity'), script.join('\n'), { mode: 0o755 });
  return {
    /** The environment of a Studio that uses these dialogs. */
    env: { PATH: `${folder}:${process.env.PATH}` },
    /** Forgets the chosen file and all questions. */
    reset,
    choose: (file: string) => writeFileSync(answer, file),
    /** All questions and messages so far. */
    shown: () => readFileSync(asked, 'utf8'),
  };
};

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Computer } from './studio';

/** Stands in for the desktop's dialogs and answers at once. Until a file is chosen, they are closed without an answer. */
export const answerFileDialogs = ({ home }: Computer) => {
  const folder = join(home, 'programs');
  const answer = join(folder, 'answer');
  const asked = join(folder, 'asked');
  mkdirSync(folder);
  for (const file of [answer, asked]) writeFileSync(file, '');
  const script = ['#!/bin/sh', `echo "$@" >> '${asked}'`, `[ -s '${answer}' ] && exec cat '${answer}'`, 'exit 1', ''];
  writeFileSync(join(folder, 'zenity'), script.join('\n'), { mode: 0o755 });
  return {
    /** For the Studio that is to ask. */
    env: { PATH: `${folder}:${process.env.PATH}` },
    choose: (file: string) => writeFileSync(answer, file),
    /** Everything that was asked or said. */
    shown: () => readFileSync(asked, 'utf8'),
  };
};

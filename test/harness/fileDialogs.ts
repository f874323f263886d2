import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Computer } from './studio';

/** Stands in for the desktop's file dialog and answers at once. Until a file is chosen, it is closed without one. */
export const answerFileDialogs = ({ home }: Computer) => {
  const folder = join(home, 'programs');
  const answer = join(folder, 'answer');
  mkdirSync(folder);
  writeFileSync(answer, '');
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\n[ -s '${answer}' ] && exec cat '${answer}'\nexit 1\n`, {
    mode: 0o755,
  });
  return {
    /** For the Studio that is to ask. */
    env: { PATH: `${folder}:${process.env.PATH}` },
    choose: (file: string) => writeFileSync(answer, file),
  };
};

import { fileFailure } from '../files/failures';
import { redactLogLine } from '../hostLog/redaction';
import { openSessionFile, sessionStartedAt } from './sessionFiles';

const RULE = '='.repeat(78);

type Given = {
  directory: string;
  names: readonly string[];
  diagnostics: Record<string, string>;
  streamKeys: readonly string[];
  /** Called for each session that was added to the bundle. */
  included: () => void;
};

/**
 * Combines the logs into one text for the support team. It is returned in pieces, because two hundred long sessions are
 * too large for one string.
 */
export async function* supportBundle({
  directory,
  names,
  diagnostics,
  streamKeys,
  included,
}: Given): AsyncGenerator<string> {
  const text = (lines: readonly string[]) => lines.map((line) => `\n${redactLogLine(line, streamKeys)}`).join('');
  const facts = Object.entries(diagnostics).filter(([, value]) => value);
  yield 'VarNelo Studio - support log bundle';
  yield text([`generated: ${new Date().toISOString()}`, ...facts.map(([key, value]) => `${key}: ${value}`)]);
  yield text([`sessions: ${names.length}`, '']);

  for (const name of names) {
    const startedAt = sessionStartedAt(name);
    yield text([RULE, `SESSION ${name}`]);
    if (startedAt !== undefined) yield text([`started: ${new Date(startedAt).toISOString()}`]);
    try {
      const session = await openSessionFile(directory, name);
      let count = 0;
      for await (const lines of session.lines()) count += lines.length;
      if (session.truncated) yield text(['(only the end of this log is included - it exceeded the size limit)']);
      yield text([`lines: ${count}`, RULE]);
      for await (const lines of session.lines()) yield text(lines);
      included();
    } catch (error) {
      yield text([`(this log could not be read: ${fileFailure(error, 'The log could not be read.')})`]);
    }
    yield text(['']);
  }
}

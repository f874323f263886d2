/*
 * Answers the two log calls: one writes the lines to the clipboard, the other downloads them as a
 * text file. Both pass the lines through `redactLogLines` first, and any new way out of the page
 * must do the same.
 */
import { fileStamp } from '../bridge/media/recording';
import { messageOf } from '../bridge/reading';
import { redactLogLines } from '../host/hostLog/redaction';
import type { Shared } from '../host/shared';
import { download } from './downloads/download';

type Given = Pick<Shared, 'bridge'> & { pressedWindow: () => Window };

/** Copies and exports the event log, without its secrets. */
export const registerLogCopies = ({ bridge, pressedWindow }: Given): void => {
  bridge.answer('logs', 'copy', async (lines) => {
    const text = redactLogLines(lines).join('\n');
    try {
      // A browser can refuse clipboard access to a page without focus, so the window that was
      // pressed does the writing.
      await pressedWindow().navigator.clipboard.writeText(text);
      return { ok: true as const, lineCount: lines.length, byteLength: text.length };
    } catch (error) {
      return { ok: false as const, message: messageOf(error, 'Clipboard write failed.') };
    }
  });
  bridge.answer('logs', 'export', (lines) => {
    const file = new Blob([redactLogLines(lines).join('\n')], { type: 'text/plain' });
    const filePath = `VarNelo-event-log-${fileStamp(Date.now())}.txt`;
    download(file, filePath);
    return { ok: true as const, filePath, lineCount: lines.length, byteLength: file.size };
  });
};

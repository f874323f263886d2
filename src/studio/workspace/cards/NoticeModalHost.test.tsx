/*
 * Renders the corner notice to static markup, without a DOM, to check when its words are
 * rewritten.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { CornerNotice } from './NoticeModalHost';

const nothing = () => {};
const shown = (isVerbatim: boolean) =>
  renderToStaticMarkup(
    <CornerNotice
      notice={{ title: '“WebRTC basics” cannot be played', text: 'WebRTC basics.mp4 is gone.', isVerbatim }}
      closeNoticeModal={nothing}
      showNoticeModal={nothing}
      reveal={{ snapshot: undefined, recording: undefined }}
    />,
  );

test('the name of a film in a notice is not taken for an error of the connection', () => {
  expect(shown(true)).toContain('“WebRTC basics” cannot be played');
  expect(shown(true)).toContain('WebRTC basics.mp4 is gone.');
  // Without `isVerbatim`, title and text both go through `friendlyConnectionError`, so the word
  // must be gone from the whole markup.
  expect(shown(false)).not.toContain('WebRTC');
});

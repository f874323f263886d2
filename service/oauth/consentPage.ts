/*
 * Builds the HTML replies of a local consent, from the first form to the page that leads back to
 * the Studio. Both forms post to /consent and carry the state as a hidden field, which ties the
 * answer to its attempt. The last page is either a link that opens the Studio or a message to the
 * browser window that opened the page.
 */
import { escaped, page } from '../http/page';
import type { Reply } from '../http/routes';

type Asked = { provider: string; state: string; scopes: readonly string[]; isConnection: boolean };

/** A local stand-in for a provider's page. Anybody can choose there who they are. */
export const consentPage = ({ provider, state, scopes, isConnection }: Asked): Reply => {
  const field = (name: string, label: string, value: string) =>
    `<label>${label} <input name="${name}" value="${escaped(value)}" required></label>`;
  return page(
    isConnection ? `This is not ${provider}. Connect a practice account?` : `Allow VarNelo Studio to use ${provider}?`,
    `<p>This is a local stand-in for ${escaped(provider)}. Nothing is sent to ${escaped(provider)}.</p>
<ul>${scopes.map((scope) => `<li>${escaped(scope)}</li>`).join('')}</ul>
<form method="post" action="/consent">
  <input type="hidden" name="state" value="${escaped(state)}">
  ${field('fullName', 'Name', 'Mara Lind')}
  ${field('email', 'Email', 'mara@harbour-radio.example')}
  ${isConnection ? field('rtmpAddress', 'RTMP server for its broadcasts', 'rtmp://127.0.0.1:1935/live') : ''}
  <button name="answer" value="allow">Allow</button>
  <button name="answer" value="decline">Decline</button>
</form>`,
  );
};

/** Typing an address is not enough to sign in with it. */
export const codePage = ({ state, email, fullName }: { state: string; email: string; fullName: string }): Reply => {
  // The code is sent in a post of its own, so this form repeats the earlier entries under the
  // names that the consent form uses.
  const known = Object.entries({ state, email, fullName, answer: 'allow' });
  return page(
    'Enter your code',
    `<p>The code for ${escaped(email)} is in the terminal of the service.</p>
<form method="post" action="/consent">
  ${known.map(([name, value]) => `<input type="hidden" name="${name}" value="${escaped(value)}">`).join('\n  ')}
  <label>Code <input name="code" inputmode="numeric" autocomplete="off" required autofocus></label>
  <button>Continue</button>
</form>`,
  );
};

/**
 * The script takes the address from the link, so it is written and escaped only once. The link has
 * to stand before the script.
 */
export const returnPage = (link: string): Reply =>
  page(
    'Back to VarNelo Studio',
    `<p>You can close this page. <a href="${escaped(link)}">Open VarNelo Studio</a> if it does not open by itself.</p>
<script>location.href = document.querySelector('a').href;</script>`,
  );

const LAST_PAGE = 'varnelo:studio-oauth';

/** For a Studio in a browser, which has opened this page itself. */
export const deliveryPage = (webOrigin: string, outcome: Record<string, string>): Reply => {
  // The less-than sign becomes an escape, so a closing script tag inside a value cannot end the
  // script early; JavaScript reads it back unchanged. The list is spread into the message and its
  // target origin, and the browser delivers only to a window of that origin.
  const given = JSON.stringify([{ type: LAST_PAGE, version: 1, ...outcome }, webOrigin]).replaceAll('<', '\\u003c');
  return page(
    'Back to VarNelo Studio',
    `<p>You can close this page.</p>
<script>window.opener?.postMessage(...${given});</script>`,
  );
};

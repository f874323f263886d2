/*
 * Measures what support costs the Studio, in two stages. First, on air and while recording, it
 * compares a span without tickets to an equal span in which tickets with large screenshots are
 * sent, by lost frames and by the delays of page and host. Then, off air, it opens and closes the
 * support dialog many times and compares the memory held before and after. Both stages drive the
 * page's own actions, and the files chosen once at the start serve all tickets through the draft.
 */
import { writeFileSync } from 'node:fs';
import { loadavg } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { endVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { pageMegabytes, type StudioInPage } from '../harness/program';
import { startRecording } from '../harness/recording';
import { startSignedIn } from '../harness/signedIn';
import { type Computer, test } from '../harness/studio';
import { watchHost } from './hostDelays';
import { countLostFrames } from './lostFrames';
import { putOnAir } from './onAir';
import { whatIsHeld } from './pageMemory';

const FPS = 30;
const SECONDS = 20;
const SETTLED_AFTER_MS = 4000;
const TICKETS = 5;
const OPENINGS = 50;

/** Chooses files like a file dialog. Files that the driver itself chooses are held in the page's memory. */
const chooseLargeScreenshots = async (page: Page, { home }: Computer): Promise<void> => {
  // Four files of 5,242,880 bytes make the 20 MB of each ticket. Apart from the first eight bytes,
  // they are filler.
  const bytes = Buffer.alloc(5 * 1024 * 1024, 7);
  bytes.set([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
  const files = [1, 2, 3, 4].map((index) => join(home, `${index}.png`));
  for (const file of files) writeFileSync(file, bytes);
  await page.getByLabel('Choose screenshots').waitFor({ state: 'attached' });
  const session = await page.context().newCDPSession(page);
  const expression = `document.querySelector('[aria-label="Choose screenshots"]')`;
  const { objectId } = (await session.send('Runtime.evaluate', { expression })).result;
  // Hands over paths instead of contents. The input is named by the object that the expression
  // above returned.
  await session.send('DOM.setFileInputFiles', { files, ...(objectId && { objectId }) });
  await page.getByText('Screenshots 4/4').waitFor();
};

/** Runs in the page: its longest delay while tickets are sent, or during the same time without them. */
const sendTickets = async ({ actions, support }: StudioInPage, given: { tickets: number; seconds: number }) => {
  // Fixed before the first ticket, so that a span with tickets is as long as one without.
  const endsAt = performance.now() + given.seconds * 1000;
  let last = performance.now();
  let worst = 0;
  const clock = setInterval(() => {
    const now = performance.now();
    // The timer is due every 10 ms, so only the time beyond that counts as delay: a tick 60 ms
    // after the last one is 50 ms late.
    worst = Math.max(worst, now - last - 10);
    last = now;
  }, 10);
  // Kept here before the loop, because a ticket that was sent leaves no draft from which the next
  // one could take its files.
  const shots = support.drafts.getState().written.new?.shots.map(({ file }) => file) ?? [];
  let sent = 0;
  for (let ticket = 1; ticket <= given.tickets; ticket += 1) {
    actions.addScreenshots('new', shots);
    actions.changeDraft('new', `Ticket ${ticket} with large screenshots`);
    actions.changeTicketForm({ category: 'Other' });
    await actions.sendTicket();
    // A draft that is still there means that the ticket did not go out, so it is not counted.
    if (!support.drafts.getState().written.new) sent += 1;
    await actions.refreshTickets();
    // No more than three may be open.
    await actions.closeTicket(support.store.getState().tickets?.[0]?.id ?? '');
  }
  // Waits for the rest of the span. If the tickets took longer, the difference is negative and the
  // timer fires at once.
  await new Promise((later) => setTimeout(later, endsAt - performance.now()));
  clearInterval(clock);
  return { worst, sent };
};

/** Runs in the page. */
const openAndClose = async ({ actions }: StudioInPage, times: number) => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 1920, height: 1080 });
  canvas.getContext('2d')?.fillRect(0, 0, 960, 540);
  const blob = await new Promise<Blob | null>((done) => {
    canvas.toBlob(done);
  });
  for (let time = 0; time < times; time += 1) {
    actions.openSupportView({ name: 'new' });
    // Each round makes new File objects around the same picture, so previews that were not
    // released would add up over the rounds.
    const shots = [1, 2, 3, 4].map((index) => new File([blob ?? ''], `${index}.png`, { type: 'image/png' }));
    actions.addScreenshots('new', shots);
    await new Promise((later) => setTimeout(later, 150));
    // The list from querySelectorAll does not change when a click removes a button, so none is
    // skipped.
    for (const button of document.querySelectorAll<HTMLElement>('.support [aria-label^="Remove"]')) button.click();
    actions.closeSupport();
    await new Promise((later) => setTimeout(later, 50));
  }
};

test(`support: ${TICKETS} tickets with screenshots of 20 MB are sent on air at 1080p${FPS}`, async ({ computer }) => {
  const [load] = loadavg();
  await computer.startSound();
  const host = watchHost(computer);
  const { page, studio } = await startSignedIn(computer, { ...fakeCameras(1), env: host.env });
  const runtime = await putOnAir(page, computer, FPS, addCamera);
  await startRecording(page);
  await runtime.evaluate(({ actions }) => actions.openSupportView({ name: 'new' }));
  await chooseLargeScreenshots(page, computer);
  // The draft has to outlive this closing: sendTickets reads the chosen files from it.
  await runtime.evaluate(({ actions }) => actions.closeSupport());
  await sleep(SETTLED_AFTER_MS);

  const measure = async (tickets: number) => {
    // The result is dropped. This reading only marks the start, so that the one below covers this
    // span alone.
    await host.worstDelays(studio);
    // Not awaited yet, so that the frames are counted while the tickets are sent.
    const counting = runtime.evaluate(countLostFrames, { fps: FPS, seconds: SECONDS });
    const { worst, sent } = await runtime.evaluate(sendTickets, { tickets, seconds: SECONDS });
    const { late, own } = await host.worstDelays(studio);
    return {
      'tickets sent': sent,
      'frames lost': await counting,
      'page late at worst, ms': Math.round(worst),
      'host late at worst, ms': late,
      'the same, without waiting for a processor': own,
    };
  };
  console.table({ before: await measure(0), meanwhile: await measure(TICKETS) });

  await endVero(page);
  // A few rounds come first, so that what is loaded or created once does not pass for growth in
  // the comparison.
  await runtime.evaluate(openAndClose, 4);
  const before = { ...(await whatIsHeld(page)), process: pageMegabytes(computer) };
  await runtime.evaluate(openAndClose, OPENINGS);
  await sleep(SETTLED_AFTER_MS);
  console.table({
    before,
    [`after ${OPENINGS} dialogs`]: { ...(await whatIsHeld(page)), process: pageMegabytes(computer) },
  });
  console.log(`Load of the computer before: ${load}`);
});

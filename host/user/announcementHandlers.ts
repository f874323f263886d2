/*
 * Fetches the next announcement for the page and reports back when one was shown or clicked. What
 * the service sends is rebuilt field by field, with checked addresses and shortened texts, before
 * the page gets it. A missing token, a failed request and an unusable message all give a null
 * announcement, so the page cannot tell them apart. Reports answer only whether they got through.
 */
import { stat } from 'node:fs/promises';
import type { Announcement } from '../../bridge/app/announcements';
import { fieldsOf, textOf } from '../../bridge/reading';
import type { Shared } from '../shared';
import type { UserRecords } from './userApi';

const ID = /^[0-9a-f]{24}$/i;
const PLATFORM = 'studio_desktop';

const secureAddress = (given: unknown): string | null =>
  /^https:\/\//i.test(textOf(given)) ? textOf(given).slice(0, 2000) : null;

/** `null` when the message has no valid id or title. */
const cleanAnnouncement = (given: unknown): Announcement | null => {
  const { id, title, body, imageUrl, buttonLabel, buttonUrl } = fieldsOf(given);
  // The cut comes before the trim, so a title that starts with 200 spaces ends up empty and the
  // whole message is dropped.
  const shownTitle = textOf(title).slice(0, 200).trim();
  if (!ID.test(textOf(id)) || !shownTitle) return null;
  // The label depends on this address. With an `http` address both become null, so the page never
  // gets a label without a target.
  const address = secureAddress(buttonUrl);
  return {
    id: textOf(id),
    title: shownTitle,
    body: textOf(body).slice(0, 4000),
    imageUrl: secureAddress(imageUrl),
    buttonLabel: (address && textOf(buttonLabel).slice(0, 60).trim()) || null,
    buttonUrl: address,
  };
};

type Given = UserRecords & Pick<Shared, 'profileFolder'> & { urls: Pick<Shared['urls'], 'appVersion'> };

/** Fetches messages from the service to the operator. After a failure, there is no message. */
export const registerAnnouncementHandlers = ({ bridge, clients, account, profileFolder, urls }: Given): void => {
  const sender = { platform: PLATFORM, version: urls.appVersion.slice(0, 20) };
  // Rejects when the folder cannot be read. The caller turns that into undefined, so the message
  // is still requested.
  const installedAt = async (): Promise<string | undefined> => {
    const { birthtimeMs, birthtime } = await stat(profileFolder);
    // Some file systems do not store this time.
    return birthtimeMs > 0 ? birthtime.toISOString() : undefined;
  };

  bridge.answer('announcements', 'next', async (payload) => {
    const token = account.tokenFromPayload(payload);
    if (!token) return { announcement: null };
    const params = { ...sender, installedAt: await installedAt().catch(() => undefined) };
    const answer = await clients.userAxios('announcements/next', { token, params }).catch(() => undefined);
    return { announcement: cleanAnnouncement(fieldsOf(answer?.data).announcement) };
  });

  // The name of the call is also the last part of the request path.
  for (const report of ['shown', 'clicked'] as const)
    bridge.answer('announcements', report, async (payload) => {
      const token = account.tokenFromPayload(payload);
      // The id becomes part of the path, so it is checked before the request is built.
      if (!token || !ID.test(textOf(payload.id))) return { ok: false };
      const given = { method: 'POST', token, body: sender };
      return clients.userAxios(`announcements/${payload.id}/${report}`, given).then(
        () => ({ ok: true }),
        () => ({ ok: false }),
      );
    });
};

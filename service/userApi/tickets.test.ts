import { afterEach, beforeEach, expect, test } from 'vitest';
import { createSignIns } from '../accounts/signIns';
import { signInTeam } from '../accounts/team';
import { asFields, asList } from '../http/fields';
import { openData } from '../service';
import { nextEvent, startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
let token: string;
let teamToken: string;
beforeEach(async () => {
  service = await startTestService();
  token = String((await service.steer('accounts')).body.accessToken);
  const { accounts } = openData(service.dataFolder);
  teamToken = await signInTeam(accounts, createSignIns(accounts));
});
afterEach(() => service.end());

const PNG = Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), Buffer.alloc(1000, 0xfe)]);

const formOf = (message: string, ...pictures: Buffer[]): FormData => {
  const form = new FormData();
  form.append('message', message);
  for (const picture of pictures) form.append('attachments', new Blob([new Uint8Array(picture)]), 'shot.png');
  return form;
};
const send = (form: FormData, path = 'tickets/app-ticket') => service.user('POST', path, form, token);
const mine = async () => (await service.user('GET', 'tickets/mine', undefined, token)).body;

test('a ticket arrives with its screenshots, is answered by the team alone, and accepts no reply once it is closed', async () => {
  const socket = service.connect(`${service.addresses.user}/rooms`, { auth: { token } });
  await nextEvent(socket, 'stream');
  const { reference } = (await send(formOf('No sound\non Twitch', PNG))).body;
  const id = asList((await mine()).tickets)[0]?.id;
  const read = async () => asFields((await service.user('GET', `tickets/mine/${id}`, undefined, token)).body.ticket);
  const { message, attachments } = await read();
  expect(message).toBe('No sound\non Twitch');
  expect(Buffer.from(await (await fetch(String(attachments))).arrayBuffer())).toEqual(PNG);

  const answer = (text: string, by: string) => service.user('POST', `tickets/team/${reference}`, { text }, by);
  expect((await answer('I am the team', token)).status).toBe(403);
  const told = nextEvent(socket, 'ticket-reply');
  await answer('Unmute it', teamToken);
  expect(await told).toMatchObject({ ticketId: id, reference });
  expect(asList((await mine()).tickets)[0]).toMatchObject({ state: 'answered', unread: true, replyCount: 1 });
  await read();
  expect(asList((await mine()).tickets)[0]).toMatchObject({ state: 'answered', unread: false });

  await answer('', teamToken);
  expect((await send(formOf('Thanks'), `tickets/mine/${id}/reply`)).status).toBe(409);
});

test('a form that a Studio would not send is refused', async () => {
  expect((await send(formOf('Look', Buffer.from('<svg onload="alert(1)"/>')))).status).toBe(400);
  expect((await send(formOf('Look', Buffer.concat([PNG, Buffer.alloc(5 * 1024 * 1024)])))).status).toBe(413);
  expect((await service.user('POST', 'tickets/app-ticket', { message: 'No form' }, token)).status).toBe(400);
  for (const message of ['One', 'Two', 'Three']) expect((await send(formOf(message))).status).toBe(200);
  expect((await send(formOf('Four'))).status).toBe(400);
  expect(await mine()).toMatchObject({ openCount: 3, maxOpen: 3 });

  const listed = async () => asList((await mine()).tickets);
  await service.user('GET', `tickets/mine/${(await listed())[2]?.id}`, undefined, token);
  expect((await listed()).map(({ message }) => message)).toEqual(['Three', 'Two', 'One']);
});

test('a message of the team is shown to each account once', async () => {
  const next = async () => (await service.user('GET', 'announcements/next', undefined, token)).body.announcement;
  const message = { title: 'Maintenance', body: 'On Sunday' };
  expect((await service.user('POST', 'announcements', message, token)).status).toBe(403);
  await service.user('POST', 'announcements', message, teamToken);
  const { id, ...shown } = asFields(await next());
  expect(shown).toEqual(message);
  await service.user('POST', `announcements/${id}/shown`, {}, token);
  expect(await next()).toBeNull();
});

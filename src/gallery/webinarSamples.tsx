/*
 * Shows the webinar features on a real studio runtime filled with invented guests: the open room,
 * its chat, and the dialogs for introducing, scheduling, listing and ending webinars. A prepare
 * function changes the new runtime through actions and store patches before anything is rendered
 * from it. The room samples draw the entire studio shell, while the dialog samples provide the
 * runtime to a single dialog. Times are counted back or forward from the present, so the samples
 * do not age.
 */
import type { ReactNode } from 'react';
import type { PlannedWebinar, WebinarMessage } from '../../bridge/guests/production';
import { patch, type Store } from '../store';
import type { GuestRecord } from '../studio/remote';
import { type StudioRuntime, StudioRuntimeProvider } from '../studio/runtime';
import { IntroDialog, PlannedWebinarsDialog, RoomQuestion, ScheduleWebinarDialog, useWebinar } from '../studio/webinar';
import { Shell, useProduction } from './workspaceSamples';

const nothing = () => {};
const HOUR_MS = 60 * 60_000;

/**
 * The name also serves as id and contributionId, so two people in one list need different names.
 * The given fields come last and override the defaults: without any, a person is an approved
 * attendee with microphone and camera muted.
 */
const person = (name: string, fields: Partial<GuestRecord>): GuestRecord => ({
  id: name,
  name,
  contributionId: name,
  productionId: 'p',
  sourceType: 'mobile-device',
  status: 'receiving',
  stage: 'hidden',
  admissionStatus: 'approved',
  webinarRole: 'attendee',
  contributorSelfMuted: true,
  contributorVideoMuted: true,
  ...fields,
});
/**
 * The literal types are needed where the record expects one of a few fixed words; without them
 * TypeScript would widen these fields to string and the relays list would not accept the link.
 */
const link = {
  id: 'invite',
  name: 'Webinar',
  slotId: 'invite:i',
  productionId: 'p',
  sourceType: 'mobile-device' as const,
  status: 'waiting',
  stage: 'hidden',
  inviteWebinarRole: 'attendee' as const,
  inviteStatus: 'active',
  inviteUrl: 'https://varnelo.example/production/join?code=HARB0R42',
};
const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();

/**
 * Fills a runtime with a room that has been open for twelve minutes. The agenda steps last 5, 40
 * and 30 minutes, 75 together, so counted from the opening the second step, from minute 5 to 45,
 * is the current one.
 */
const openRoom = (runtime: StudioRuntime) => {
  const { store } = runtime;
  const { actions } = useWebinar.of(runtime);
  actions.switchSystem('varbinar');
  actions.setFolded('agenda', false);
  actions.addSegment('Welcome', 5);
  actions.addSegment('How the piano was built', 40);
  actions.addSegment('Questions', 30);
  // Read after the actions, so that whatever they did to the channels is kept. patch replaces the
  // whole channels object, which is why the present ones are spread in beside the piano.
  const { channels } = store.getState();
  patch(store, {
    channels: { ...channels, Piano: { gain: 60, muted: false, mono: false, type: 'audio-interface' } },
    remoteProduction: {
      id: 'p',
      webinar: { enabled: true, state: 'open', openedAt: minutesAgo(12), waitingRoom: true },
    },
    relays: [
      link,
      person('Tomas Reyne', { webinarRole: 'speaker', contributorSelfMuted: false, contributorVideoMuted: false }),
      person('Mara Lindqvist', { webinarRole: 'cohost' }),
      person('Jonas Berg', { handRaisedAt: minutesAgo(1) }),
      person('Ji-woo Han', { webinarError: 'The VarNelo server did not answer in time.' }),
      person('Ana Moreau', {}),
      person('Oskar', { admissionStatus: 'pending' }),
      person('Hendrikje van der Meulen-Brouwer', { admissionStatus: 'pending', askedAgain: 1 }),
    ],
  });
};

export const Room = () => <Shell prepare={openRoom} />;

/**
 * The id has to be a number in text, because it also sets the time: id 1 was sent 19 minutes ago
 * and id 2 18 minutes ago, so higher ids are newer. An id that is no number would make toISOString
 * throw.
 */
const said = (id: string, name: string, body: string, fields: Partial<WebinarMessage> = {}): WebinarMessage => ({
  id,
  body,
  createdAt: minutesAgo(20 - Number(id)),
  sender: { name, role: 'guest' },
  ...fields,
});
const talk = {
  messages: [
    said('1', 'Jonas Berg', 'Hello from the harbour!', { reactions: [{ reaction: 'heart', by: ['host'], count: 3 }] }),
    said('2', 'Ines Moreau', 'Welcome, everybody. We begin in a minute.', { sender: { name: 'Ines', role: 'owner' } }),
  ],
};
export const Chat = () => (
  <Shell
    prepare={(runtime) => {
      openRoom(runtime);
      const { talk: room, actions } = useWebinar.of(runtime);
      // The cast lets a patch with nothing but messages pass the type check. The other fields of
      // the talk stay as they are, because patch merges into the state.
      patch(room as Store<object>, talk);
      actions.setRightTab('chat');
    }}
  />
);

type DialogSampleProps = { prepare?: (runtime: StudioRuntime) => void; children: ReactNode };
/**
 * The runtime is undefined on the first render, so the dialog is mounted only once the production
 * exists and has been prepared.
 */
const DialogSample = ({ prepare = nothing, children }: DialogSampleProps) => {
  const runtime = useProduction(prepare);
  return runtime && <StudioRuntimeProvider runtime={runtime}>{children}</StudioRuntimeProvider>;
};

/**
 * The title doubles as the production id, so titles must differ within a list. The start lies the
 * given hours ahead: 26 hours are 93,600,000 ms from the moment of the call.
 */
const planned = (title: string, hours: number, durationMinutes: number): PlannedWebinar => ({
  production: {
    id: title,
    title,
    webinar: { scheduledFor: new Date(Date.now() + hours * HOUR_MS).toISOString(), durationMinutes },
  },
  link: { code: 'SAIL2026', universalLink: 'https://varnelo.example/production/join?code=SAIL2026' },
});

export const Intro = () => (
  <DialogSample>
    <IntroDialog onClose={nothing} />
  </DialogSample>
);
export const Schedule = () => (
  <DialogSample>
    <ScheduleWebinarDialog onClose={nothing} />
  </DialogSample>
);
export const Plans = () => (
  <DialogSample
    prepare={(runtime) =>
      patch(useWebinar.of(runtime).plans, {
        planned: [planned('Sailing for beginners', 26, 90), planned('Knots', 50, 45)],
      })
    }
  >
    <PlannedWebinarsDialog onClose={nothing} />
  </DialogSample>
);
/**
 * The end is requested during preparation, before RoomQuestion is first rendered.
 */
export const End = () => (
  <DialogSample prepare={(runtime) => useWebinar.of(runtime).actions.requestEnd()}>
    <RoomQuestion />
  </DialogSample>
);

import type { StudioFeature } from '../../../config/studioCapabilities';

export type ReleaseFeature = {
  /** Unlike the others of its section. */
  title: string;
  description: string;
  /** What a copy of the Studio must be able to do for this to be true. */
  requires?: StudioFeature;
};
export type ReleaseSection = {
  heading: string;
  /** It is about the webinar mode. */
  varBinar?: boolean;
  features: readonly ReleaseFeature[];
};
export type ReleaseNote = {
  version: string;
  label: string;
  /** As 2026-12-09. */
  date: string;
  summary: string;
  sections: readonly ReleaseSection[];
};

/** The newest first. Whoever makes a release writes its notes here. */
export const releaseNotes: readonly ReleaseNote[] = [
  {
    version: '1.0.0',
    label: 'Beta Version 1.0.0',
    date: '2026-12-09',
    summary: 'The first Studio: everything between your camera and your audience in one window.',
    sections: [
      {
        heading: 'Going live',
        features: [
          {
            title: 'Many destinations at once',
            description: 'One broadcast goes to every platform that you switch on.',
          },
          { title: 'Connected accounts', description: 'Sign in to a platform once, and go live there with a press.' },
          { title: 'Your own RTMP servers', description: 'Add an address and its key, and the show goes there, too.' },
          { title: 'Recovery', description: 'After a lost connection the broadcast goes on by itself.' },
          { title: 'Stream health', description: 'See how well the picture gets through while you are on air.' },
          { title: 'Vero chat', description: 'Read what your audience writes, and answer it.' },
        ],
      },
      {
        heading: 'Sources',
        features: [
          { title: 'Cameras', description: 'Crop, turn and mirror each one, as often as you need it.' },
          { title: 'Screens and windows', description: 'Share a display or a single window, with its sound.' },
          { title: 'Text', description: 'Titles and names in your fonts and colours.' },
          {
            title: 'Video files',
            description: 'Clips that play on cue, once or in a loop.',
            requires: 'mediaFileSources',
          },
          { title: 'Audio files', description: 'Music and jingles with a channel each.', requires: 'mediaFileSources' },
          {
            title: 'Pictures',
            description: 'A library of your images, ready for every scene.',
            requires: 'imageImport',
          },
          {
            title: 'Web pages',
            description: 'Alerts and scoreboards over the picture.',
            requires: 'webOverlaySources',
          },
          {
            title: 'Guests',
            description: 'Invite people with a link, and bring them on air when you are ready.',
            requires: 'remoteContributionInvites',
          },
          {
            title: 'Other programs',
            description: 'Take the picture of another encoder over RTMP.',
            requires: 'thirdPartyRtmpIngest',
          },
        ],
      },
      {
        heading: 'Running the show',
        features: [
          { title: 'Preview and Vero', description: 'Prepare on the left; TAKE brings it to your audience.' },
          { title: 'Transitions', description: 'Cut, or fade as long as you like.' },
          { title: 'Scenes', description: 'Change between whole pictures, by hand or on a clock.' },
          { title: 'Undo', description: 'Every change of a scene can be taken back.' },
          { title: 'Shortcuts', description: 'Choose a key for what you do most.' },
          { title: 'Teleprompter', description: 'A script that moves at the speed of your voice.' },
          { title: 'Your workspace', description: 'Put the panels where you want them, and keep that as a layout.' },
          {
            title: 'Monitors',
            description: 'Show the program or a panel in a window of its own.',
            requires: 'programMonitorWindow',
          },
        ],
      },
      {
        heading: 'Webinars',
        varBinar: true,
        features: [
          { title: 'A room for attendees', description: 'Invite with one link, and see who has come.' },
          { title: 'Automatic stage', description: 'Everybody who speaks finds a place in the picture.' },
          { title: 'Questions and reactions', description: 'Attendees take part without taking over.' },
          { title: 'Schedule', description: 'Plan a webinar, and let people know when it begins.' },
          {
            title: 'Recording a webinar',
            description: 'Keep it for those who could not come.',
            requires: 'localRecording',
          },
        ],
      },
      {
        heading: 'Audio',
        features: [
          { title: 'Mixer', description: 'A channel with a fader and a meter for everything that sounds.' },
          { title: 'Channel effects', description: 'Clean up a voice before it reaches the mix.' },
          { title: 'Headphones', description: 'Listen to one channel while your audience hears the mix.' },
          { title: 'Computer sound', description: 'Let your audience hear what a program plays.' },
          { title: 'Routing', description: 'Decide who hears whom.' },
          { title: 'A word in time', description: 'The Studio tells you when no sound reaches your audience.' },
        ],
      },
      {
        heading: 'Visual filters',
        features: [
          { title: 'Chroma key', description: 'Put yourself in front of any picture.' },
          { title: 'Background blur', description: 'Stay sharp while your room does not.' },
          { title: 'Colour correction', description: 'Make two cameras look like one.' },
          { title: 'Colour tables', description: 'Apply the look of your other films.' },
          { title: 'Image masks', description: 'Give a source any shape.' },
        ],
      },
      {
        heading: 'On the picture',
        features: [
          { title: 'Drawing', description: 'Point something out while you talk about it.' },
          { title: 'Your logo', description: 'It stands on every broadcast.' },
          { title: 'Layers', description: 'Move, resize and crop with the mouse, to the pixel with the keys.' },
          { title: 'Portrait and landscape', description: 'Each scene has a layout for both.' },
        ],
      },
      {
        heading: 'Keeping a copy',
        features: [
          {
            title: 'Recording',
            description: 'The program in full quality on your computer.',
            requires: 'localRecording',
          },
          { title: 'Replay clips', description: 'Save what has just happened.', requires: 'replayClipExport' },
          { title: 'Snapshots', description: 'A still of the program with one key.' },
          {
            title: 'Projects',
            description: 'A production in a folder that opens anywhere.',
            requires: 'localProjects',
          },
          {
            title: 'Event log',
            description: 'What happened in each session, and when.',
            requires: 'sessionLogHistory',
          },
        ],
      },
    ],
  },
];

export const latestRelease: ReleaseNote | undefined = releaseNotes[0];

type FilterGiven = { capabilities: Partial<Record<StudioFeature, boolean>>; varBinar?: boolean };

/** The notes of what this copy of the Studio can do. */
export const filterReleaseForCapabilities = (
  release: ReleaseNote,
  { capabilities, varBinar = true }: FilterGiven,
): ReleaseNote => ({
  ...release,
  sections: release.sections
    .filter((section) => varBinar || !section.varBinar)
    .map((section) => ({
      ...section,
      features: section.features.filter(({ requires }) => !requires || capabilities[requires] !== false),
    }))
    .filter(({ features }) => features.length > 0),
});

/*
 * Holds the release notes as data, together with the filter that fits them to one Studio. The
 * first entry of the list is the latest release: the dialog opens on it, and seenNotes compares
 * its version with the one stored for the operator to decide whether there is something new to
 * show. The filter builds a new release with fewer sections and features and leaves the list
 * untouched, so the entries can be shared and compared by identity.
 */
import type { StudioFeature } from '../../../config/studioCapabilities';

/**
 * One line of the notes. The dialog uses the title as the React key in its section's list, so two
 * equal titles there would clash.
 */
export type ReleaseFeature = {
  /** Unique in its section. */
  title: string;
  /**
   * Follows the title on the same line after a space, so it has to read on from it.
   */
  description: string;
  /** Left out of the notes where the Studio does not have this feature. */
  requires?: StudioFeature;
};
export type ReleaseSection = {
  /**
   * Also the React key of the section, so it must be unique within a release.
   */
  heading: string;
  /** This section is about webinars. */
  varBinar?: boolean;
  /**
   * A section whose features are all filtered out disappears together with its heading. One
   * feature without `requires` is enough to keep it, as "Snapshots" does for "Keeping a copy".
   */
  features: readonly ReleaseFeature[];
};
export type ReleaseNote = {
  /**
   * The identity of a release: the tabs select by it, and seenNotes stores it. It is compared for
   * equality and not by order, so any other value for the newest release makes its notes unseen
   * again, while a corrected text under the same version does not bring them back.
   */
  version: string;
  /**
   * The name that operators see on the tab and above the sections. Nothing is looked up by it, so
   * it can be reworded freely, unlike `version`.
   */
  label: string;
  /** yyyy-mm-dd */
  date: string;
  /**
   * Stands under the title of the dialog. The filter passes it through unchanged, so it reads the
   * same on a Studio that lacks some of the features.
   */
  summary: string;
  /**
   * Shown in this order, and the filter keeps that order.
   */
  sections: readonly ReleaseSection[];
};

/** Newest first. Each release adds its notes here. */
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
          { title: 'Connected accounts', description: 'Sign in to a platform once, then go live there in one click.' },
          { title: 'Your own RTMP servers', description: 'Add an address and its key to send the show there as well.' },
          { title: 'Recovery', description: 'If the connection drops, your broadcast resumes by itself.' },
          { title: 'Stream health', description: 'See how well your picture reaches the server while you are on air.' },
          { title: 'Vero chat', description: 'Read what your audience writes, and answer it.' },
        ],
      },
      {
        heading: 'Sources',
        features: [
          { title: 'Cameras', description: 'Crop, turn and mirror each one, as often as you need it.' },
          { title: 'Screens and windows', description: 'Share a display or a single window, with its sound.' },
          { title: 'Text', description: 'Titles and names in your fonts and colors.' },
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
            description: 'Bring in video from another encoder over RTMP.',
            requires: 'thirdPartyRtmpIngest',
          },
        ],
      },
      {
        heading: 'Running the show',
        features: [
          { title: 'Preview and Vero', description: 'Prepare on the left; TAKE brings it to your audience.' },
          { title: 'Transitions', description: 'Cut, or fade for as long as you like.' },
          { title: 'Scenes', description: 'Switch between complete layouts, by hand or on a timer.' },
          { title: 'Undo', description: 'Take back a move, a crop or a change to a text.' },
          { title: 'Shortcuts', description: 'Choose your own keys for the things you do most.' },
          { title: 'Teleprompter', description: 'A script that scrolls at the speed you set.' },
          { title: 'Your workspace', description: 'Put the panels where you want them, and save them as a layout.' },
          {
            title: 'Monitors',
            description: 'Show Vero or a panel in its own window.',
            requires: 'programMonitorWindow',
          },
        ],
      },
      {
        heading: 'Webinars',
        varBinar: true,
        features: [
          { title: 'A room for attendees', description: 'Invite with one link, and see who has come.' },
          { title: 'Automatic stage', description: 'Everybody who speaks gets a place in the picture.' },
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
          { title: 'Headphones', description: 'Listen to one channel while your audience hears the mix.' },
          { title: 'Computer sound', description: 'Let your audience hear what a program plays.' },
          { title: 'Routing', description: 'Decide who hears whom.' },
          { title: 'Silence warning', description: 'Studio tells you when no sound reaches your audience.' },
        ],
      },
      {
        heading: 'Visual filters',
        features: [
          { title: 'Chroma key', description: 'Put yourself in front of any picture.' },
          { title: 'Background blur', description: 'Stay sharp while your room does not.' },
          { title: 'Color correction', description: 'Make two cameras look like one.' },
          { title: 'Color tables', description: 'Match the look of your other videos with a LUT.' },
          { title: 'Image masks', description: 'Give a source any shape.' },
        ],
      },
      {
        heading: 'On the picture',
        features: [
          { title: 'Drawing', description: 'Draw on the picture while you talk about it.' },
          { title: 'Your logo', description: 'It appears on every broadcast.' },
          { title: 'Layers', description: 'Move, resize and crop with the mouse, or pixel by pixel with the keys.' },
          { title: 'Portrait and landscape', description: 'Each scene has a layout for both.' },
        ],
      },
      {
        heading: 'Keeping a copy',
        features: [
          {
            title: 'Recording',
            description: 'Save your show in full quality on your computer.',
            requires: 'localRecording',
          },
          { title: 'Replay clips', description: 'Save the last seconds of your show.', requires: 'replayClipExport' },
          { title: 'Snapshots', description: 'Save a still of Vero with one key.' },
          {
            title: 'Projects',
            description: 'Save your scenes in a folder that opens on any computer.',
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

/**
 * Taken by position, not by comparing dates or versions, so a release added below the first entry
 * would not count as the latest. With an empty list it is undefined: the dialog then renders
 * nothing, and hasUnseenReleaseNotes answers false.
 */
export const latestRelease: ReleaseNote | undefined = releaseNotes[0];

/**
 * A capability hides features only when it is explicitly false; a missing key counts as present.
 * With `localRecording: false`, "Recording a webinar" leaves Webinars and "Recording" leaves
 * "Keeping a copy", and four features remain in each. `varBinar` defaults to true, as in the
 * dialog, which does not pass it; with false, release 1.0.0 keeps seven of its eight sections.
 * Empty sections are removed last, because only the filtering of features shows which ones are
 * empty.
 */
type FilterGiven = { capabilities: Partial<Record<StudioFeature, boolean>>; varBinar?: boolean };

/** Leaves out the features that this Studio does not have. */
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

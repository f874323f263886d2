import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { type MediaSource, normalizeMediaMetadata } from '../../composition';
import { validateMediaFile } from '../files/checkFile';
import { missingMessage } from '../files/mediaFiles';
import { noteVersion } from '../reader/readFile';
import { watchFiles } from './fileWatch';
import { settingsForNewLength } from './otherFile';
import type { RunningClips } from './runningClips';

type Given = { clips: RunningClips; host: VarNeloBridge['media'] };

const isSame = (...metadata: MediaSource['metadata'][]): boolean =>
  new Set(metadata.map((one) => JSON.stringify(normalizeMediaMetadata(one)))).size === 1;

/** Keeps clips in step with their files: marks a clip whose file is gone, and reopens one whose file was rewritten. */
export const followFiles = ({ clips, host }: Given) => {
  const lose = ({ id, missing }: MediaSource, filePath: string) => {
    if (!missing) clips.fail(id, missingMessage(filePath), { missing: true });
  };
  const read = async ({ id, kind }: MediaSource, filePath: string, isAnother: boolean) => {
    const check = await validateMediaFile(filePath, kind);
    const source = clips.sources().find((one) => one.id === id && one.filePath === filePath);
    if (!source) return;
    // The file may not be complete yet. Until it is, the last picture stays, and a clip that was playing starts again
    // by itself afterwards.
    if (isAnother && !check.ok) return clips.change(id, { missing: false, error: check.message });
    // The saved length may be that of an earlier version of the file.
    const news =
      check.ok && !isSame(check.metadata, source.metadata)
        ? { metadata: check.metadata, settings: settingsForNewLength(source, check.metadata.durationSec) }
        : {};
    if (isAnother || source.missing) clips.reopen(id, { missing: false, error: undefined, ...news });
    else clips.change(id, news);
  };

  return watchFiles({
    files: () => clips.sources().flatMap(({ filePath }) => filePath ?? []),
    versionOf: async (filePath) => {
      const answer = await host?.fileExists?.({ filePath }).catch(() => undefined);
      return answer?.exists === false ? undefined : (answer?.version ?? '');
    },
    onFound: (filePath, version) => {
      const users = clips.sources().filter((source) => source.filePath === filePath);
      const isAnother = version !== undefined && noteVersion(filePath, version);
      for (const source of users) {
        if (version === undefined) lose(source, filePath);
        else void read(source, filePath, isAnother);
      }
    },
  });
};

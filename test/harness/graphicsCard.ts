import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Computer } from './studio';

/** Does the work of NVENC with x264, and everything else as it is told. */
const SCRIPT = `#!/bin/bash
case " $* " in *' h264_nvenc '*) ;; *) exec /usr/bin/ffmpeg "$@" ;; esac
given=()
while (($#)); do
  case $1 in
    h264_nvenc) given+=(libx264 -preset ultrafast) ;;
    -preset | -tune | -rc) shift ;;
    *) given+=("$1") ;;
  esac
  shift
done
exec /usr/bin/ffmpeg "\${given[@]}"
`;

/** What a Studio is started with to find an FFmpeg whose computer has a card by NVIDIA. */
export const withGraphicsCard = ({ home }: Computer) => {
  const script = join(home, 'ffmpeg');
  writeFileSync(script, SCRIPT, { mode: 0o755 });
  return { VARNELO_FFMPEG_PATH: script, VARNELO_FFPROBE_PATH: '/usr/bin/ffprobe' };
};

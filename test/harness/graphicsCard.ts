import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Computer } from './studio';

/** Does the work of NVENC with x264, on pictures so small that a busy computer passes the tests, too. */
const SCRIPT = `#!/bin/bash
given=()
is_nvenc=$([[ " $* " == *' h264_nvenc '* ]] && echo yes)
while (($#)); do
  case $1 in
    h264_nvenc) given+=(libx264 -preset ultrafast) ;;
    -preset | -tune | -rc) if [[ $is_nvenc ]]; then shift; else given+=("$1"); fi ;;
    *) given+=("\${1/1920x1080/320x180}") ;;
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

/**
 * The filters' work on pixels, in AssemblyScript: without a graphics card, only SIMD keeps up with a camera. A picture
 * is straight RGBA and begins at an address, and `pixels` is a multiple of four. The caller puts everything into the
 * memory. `from` and `to` may be the same picture, except where neighbours are read.
 */

const ALPHA: v128 = i32x4.splat(0xff000000);

function unpack(pixel: v128, shift: i32): v128 {
  return f32x4.convert_i32x4_s(v128.and(i32x4.shr_u(pixel, shift), i32x4.splat(0xff)));
}
/** A float of 2^23 or more has no fraction: adding 2^23 rounds the number, and leaves it in the lowest bits. */
function pack(value: v128, shift: i32): v128 {
  const rounded = f32x4.add(value, f32x4.splat(8388608));
  return i32x4.shl(v128.and(rounded, i32x4.splat(0xff)), shift);
}
function times(value: v128, factor: f32): v128 {
  return f32x4.mul(value, f32x4.splat(factor));
}
/** `max` and `min` are slower, because they also handle NaN. */
function clampToOne(value: v128): v128 {
  return f32x4.pmax(f32x4.splat(0), f32x4.pmin(f32x4.splat(1), value));
}

/**
 * Makes pixels transparent whose colour is close to the key, however bright they are. `red`, `green` and `blue` say
 * which channel the key has spilled into (1) and with what it is compared (-0.5 each).
 */
export function keyOut(
  from: usize,
  to: usize,
  pixels: i32,
  keyBlue: f32,
  keyRed: f32,
  threshold: f32,
  perSoftness: f32,
  spill: f32,
  red: f32,
  green: f32,
  blue: f32,
  opacity: f32,
): void {
  for (let at: usize = 0; at < <usize>pixels * 4; at += 16) {
    const pixel = v128.load(from + at);
    const r = unpack(pixel, 0);
    const g = unpack(pixel, 8);
    const b = unpack(pixel, 16);
    const luma = f32x4.add(f32x4.add(times(r, 0.2126), times(g, 0.7152)), times(b, 0.0722));
    const perLuma = f32x4.div(f32x4.splat(1), f32x4.pmax(f32x4.splat(0.0255), luma));
    const offBlue = f32x4.sub(times(f32x4.mul(f32x4.sub(b, luma), perLuma), 0.5389), f32x4.splat(keyBlue));
    const offRed = f32x4.sub(times(f32x4.mul(f32x4.sub(r, luma), perLuma), 0.635), f32x4.splat(keyRed));
    const distance = f32x4.sqrt(f32x4.add(f32x4.mul(offBlue, offBlue), f32x4.mul(offRed, offRed)));
    const edge = clampToOne(times(f32x4.sub(distance, f32x4.splat(threshold)), perSoftness));
    const kept = f32x4.mul(f32x4.mul(edge, edge), f32x4.sub(f32x4.splat(3), f32x4.add(edge, edge)));
    const rim = f32x4.add(f32x4.add(times(r, red), times(g, green)), times(b, blue));
    const excess = times(f32x4.pmax(f32x4.splat(0), rim), spill);
    const colour = v128.or(
      v128.or(
        pack(f32x4.sub(r, times(excess, max<f32>(red, 0))), 0),
        pack(f32x4.sub(g, times(excess, max<f32>(green, 0))), 8),
      ),
      pack(f32x4.sub(b, times(excess, max<f32>(blue, 0))), 16),
    );
    const alpha = pack(times(f32x4.mul(unpack(pixel, 24), kept), opacity), 24);
    v128.store(to + at, v128.or(colour, alpha));
  }
}

/** The sum of what each channel of a pixel contributes to the new colour. */
function mappedPixel(at: usize, tables: usize): v128 {
  return i32x4.shr_s(
    i32x4.add(
      i32x4.add(
        v128.load(tables + ((<usize>load<u8>(at)) << 4)),
        v128.load(tables + ((<usize>load<u8>(at, 1)) << 4), 4096),
      ),
      i32x4.add(
        v128.load(tables + ((<usize>load<u8>(at, 2)) << 4), 8192),
        v128.load(tables + ((<usize>load<u8>(at, 3)) << 4), 12288),
      ),
    ),
    16,
  );
}

/**
 * `tables` has 256 colours for each channel, in 1/65536: any curve, mix of channels and opacity takes the same time.
 */
export function mapColours(from: usize, to: usize, pixels: i32, tables: usize): void {
  for (let at: usize = 0; at < <usize>pixels * 4; at += 16) {
    const source = from + at;
    const first = i16x8.narrow_i32x4_s(mappedPixel(source, tables), mappedPixel(source + 4, tables));
    const second = i16x8.narrow_i32x4_s(mappedPixel(source + 8, tables), mappedPixel(source + 12, tables));
    v128.store(to + at, i8x16.narrow_i16x8_u(first, second));
  }
}

function sharper(middle: v128, sides: v128, strength: v128): v128 {
  return i16x8.add(middle, i16x8.q15mulr_sat_s(i16x8.sub(i16x8.shl(middle, 2), sides), strength));
}

function sharpenPixels(middle: v128, left: v128, right: v128, above: v128, below: v128, strength: v128): v128 {
  const low = i16x8.add(
    i16x8.add(i16x8.extend_low_i8x16_u(left), i16x8.extend_low_i8x16_u(right)),
    i16x8.add(i16x8.extend_low_i8x16_u(above), i16x8.extend_low_i8x16_u(below)),
  );
  const high = i16x8.add(
    i16x8.add(i16x8.extend_high_i8x16_u(left), i16x8.extend_high_i8x16_u(right)),
    i16x8.add(i16x8.extend_high_i8x16_u(above), i16x8.extend_high_i8x16_u(below)),
  );
  const sharpened = i8x16.narrow_i16x8_u(
    sharper(i16x8.extend_low_i8x16_u(middle), low, strength),
    sharper(i16x8.extend_high_i8x16_u(middle), high, strength),
  );
  return v128.bitselect(middle, sharpened, ALPHA);
}

/** Adds the difference from the four neighbours, `strength` / 32768 times. `from` has a spare pixel before and behind. */
export function sharpen(from: usize, to: usize, width: i32, height: i32, strength: i32): void {
  const factor = i16x8.splat(<i16>strength);
  const stride = <usize>width * 4;
  for (let y = 0; y < height; y += 1) {
    const row = from + <usize>y * stride;
    const above = y > 0 ? row - stride : row;
    const below = y < height - 1 ? row + stride : row;
    const target = to + <usize>y * stride;
    for (let at: usize = 0; at < stride; at += 16) {
      const place = row + at;
      const sharpened = sharpenPixels(
        v128.load(place),
        v128.load(place - 4),
        v128.load(place + 4),
        v128.load(above + at),
        v128.load(below + at),
        factor,
      );
      v128.store(target + at, sharpened);
    }
    // The neighbours in memory belong to other rows, so each of the two outermost pixels counts as its own neighbour.
    const last = stride - 4;
    for (let edge = 0; edge < 2; edge += 1) {
      const at: usize = edge === 0 ? 0 : last;
      const left = edge === 0 ? row : row + last - 4;
      const right = edge === 0 ? row + 4 : row + last;
      const sharpened = sharpenPixels(
        v128.load32_zero(row + at),
        v128.load32_zero(left),
        v128.load32_zero(right),
        v128.load32_zero(above + at),
        v128.load32_zero(below + at),
        factor,
      );
      store<u32>(target + at, <u32>i32x4.extract_lane(sharpened, 0));
    }
  }
}

function between(first: v128, second: v128, share: v128): v128 {
  return i16x8.add(first, i16x8.q15mulr_sat_s(i16x8.sub(second, first), share));
}
function shareOf(step: usize): v128 {
  return i16x8.splat(load<i16>(step, 4));
}

function gradedPixel(at: usize, grid: usize, steps: usize, size: usize): v128 {
  const red = steps + ((<usize>load<u8>(at)) << 3);
  const green = steps + ((<usize>load<u8>(at, 1)) << 3);
  const blue = steps + ((<usize>load<u8>(at, 2)) << 3);
  const nextGreen = size << 4;
  const nextBlue = nextGreen * size;
  const corner = grid + <usize>load<u32>(red) + <usize>load<u32>(green) * size + <usize>load<u32>(blue) * size * size;
  const near = between(v128.load(corner), v128.load(corner + nextGreen), shareOf(green));
  const far = between(v128.load(corner + nextBlue), v128.load(corner + nextBlue + nextGreen), shareOf(green));
  const pair = between(near, far, shareOf(blue));
  return between(pair, v128.shuffle<i64>(pair, pair, 1, 0), shareOf(red));
}

/**
 * Looks colours up in a table with `size` steps a side, and interpolates between the eight around each. An entry of
 * `grid` holds its own colour and the next one towards red, in 1/64. `steps` says for each of the 256 values where its
 * cell begins, and how far inside it lies.
 */
export function gradeColours(from: usize, to: usize, pixels: i32, grid: usize, steps: usize, size: i32): void {
  const half = i16x8.splat(32);
  for (let at: usize = 0; at < <usize>pixels * 4; at += 16) {
    const source = from + at;
    const first = v128.shuffle<i64>(
      gradedPixel(source, grid, steps, size),
      gradedPixel(source + 4, grid, steps, size),
      0,
      2,
    );
    const second = v128.shuffle<i64>(
      gradedPixel(source + 8, grid, steps, size),
      gradedPixel(source + 12, grid, steps, size),
      0,
      2,
    );
    const graded = i8x16.narrow_i16x8_u(
      i16x8.shr_s(i16x8.add(first, half), 6),
      i16x8.shr_s(i16x8.add(second, half), 6),
    );
    v128.store(to + at, v128.bitselect(v128.load(source), graded, ALPHA));
  }
}

/** Divides a product of two bytes by 255, and rounds. */
function perByte(product: v128): v128 {
  const rounded = i16x8.add(product, i16x8.splat(128));
  return i16x8.shr_u(i16x8.add(rounded, i16x8.shr_u(rounded, 8)), 8);
}

/** Keeps of each pixel's alpha the share that its byte in `cover` says. */
export function coverPixels(from: usize, to: usize, pixels: i32, cover: usize): void {
  for (let at: usize = 0; at < <usize>pixels * 4; at += 16) {
    const pixel = v128.load(from + at);
    const share = i32x4.extend_low_i16x8_u(i16x8.extend_low_i8x16_u(v128.load32_zero(cover + (at >> 2))));
    const alpha = perByte(i16x8.mul(i32x4.shr_u(pixel, 24), share));
    v128.store(to + at, v128.bitselect(i32x4.shl(alpha, 24), pixel, ALPHA));
  }
}

const MULTIPLY = 0;
const SCREEN = 1;

function blended(source: v128, over: v128, mode: i32): v128 {
  const full = i16x8.splat(255);
  const share = v128.shuffle<i16>(over, over, 3, 3, 3, 3, 7, 7, 7, 7);
  let mixed: v128;
  if (mode === MULTIPLY) mixed = perByte(i16x8.mul(source, over));
  else if (mode === SCREEN) mixed = i16x8.sub(full, perByte(i16x8.mul(i16x8.sub(full, source), i16x8.sub(full, over))));
  else mixed = i16x8.min_u(full, i16x8.add(source, over));
  return perByte(i16x8.add(i16x8.mul(source, i16x8.sub(full, share)), i16x8.mul(mixed, share)));
}

/** Blends the picture at `over` into each pixel, by its alpha. */
export function blendPixels(from: usize, to: usize, pixels: i32, over: usize, mode: i32): void {
  for (let at: usize = 0; at < <usize>pixels * 4; at += 16) {
    const pixel = v128.load(from + at);
    const layer = v128.load(over + at);
    const result = i8x16.narrow_i16x8_u(
      blended(i16x8.extend_low_i8x16_u(pixel), i16x8.extend_low_i8x16_u(layer), mode),
      blended(i16x8.extend_high_i8x16_u(pixel), i16x8.extend_high_i8x16_u(layer), mode),
    );
    v128.store(to + at, v128.bitselect(pixel, result, ALPHA));
  }
}

const MOST_PERSON: f32 = 32767;

/** Scales a person's mask to another size, in units of 1/32767. Where the model is unsure, the edge becomes soft. */
export function placePerson(mask: usize, maskWidth: i32, maskHeight: i32, to: usize, width: i32, height: i32): void {
  const perX = <f32>maskWidth / <f32>width;
  const perY = <f32>maskHeight / <f32>height;
  for (let y = 0; y < height; y += 1) {
    const maskY = max<f32>(0, min<f32>(<f32>(maskHeight - 1), (<f32>y + 0.5) * perY - 0.5));
    const top = <i32>maskY;
    const shareY = maskY - <f32>top;
    const above = mask + <usize>(top * maskWidth);
    const below = mask + <usize>(min<i32>(top + 1, maskHeight - 1) * maskWidth);
    for (let x = 0; x < width; x += 1) {
      const maskX = max<f32>(0, min<f32>(<f32>(maskWidth - 1), (<f32>x + 0.5) * perX - 0.5));
      const left = <usize>maskX;
      const right = <usize>min<i32>(<i32>left + 1, maskWidth - 1);
      const shareX = maskX - <f32>left;
      const upper = <f32>load<u8>(above + left) * (1 - shareX) + <f32>load<u8>(above + right) * shareX;
      const lower = <f32>load<u8>(below + left) * (1 - shareX) + <f32>load<u8>(below + right) * shareX;
      const value = (upper * (1 - shareY) + lower * shareY) / 255;
      const edge = max<f32>(0, min<f32>(1, (value - 0.35) / 0.4));
      store<i16>(to + ((<usize>(y * width + x)) << 1), <i16>(edge * edge * (3 - 2 * edge) * MOST_PERSON));
    }
  }
}

/**
 * Shrinks the picture to 1/2^`shift` of its size, as floats. The more a pixel shows of the person, the less it counts:
 * otherwise the person would bleed into the room. `margin` pixels on each side repeat the outermost ones.
 */
export function shrinkRoom(
  from: usize,
  width: i32,
  height: i32,
  shift: i32,
  person: usize,
  to: usize,
  smallWidth: i32,
  smallHeight: i32,
  margin: i32,
): void {
  const block = 1 << shift;
  const stride = <usize>width * 4;
  const smallStride = <usize>(smallWidth + 2 * margin) * 16;
  const perBlock: f32 = 1 / <f32>(block * block);
  for (let y = 0; y < smallHeight; y += 1) {
    const top = from + <usize>min<i32>(y << shift, height - block) * stride;
    const row = to + <usize>(y + margin) * smallStride;
    for (let x = 0; x < smallWidth; x += 1) {
      const corner = top + <usize>min<i32>(x << shift, width - block) * 4;
      let sum = i16x8.splat(0);
      for (let line = 0; line < block; line += 1)
        for (let at = 0; at < block; at += 4) {
          const pixel = v128.load(corner + <usize>line * stride + <usize>at * 4);
          sum = i16x8.add(sum, i16x8.add(i16x8.extend_low_i8x16_u(pixel), i16x8.extend_high_i8x16_u(pixel)));
        }
      const whole = i32x4.add(i32x4.extend_low_i16x8_u(sum), i32x4.extend_high_i16x8_u(sum));
      const share = <f32>load<i16>(person + ((<usize>(y * smallWidth + x)) << 1)) / MOST_PERSON;
      const weight: f32 = 1 - 0.98 * share;
      const colour = times(f32x4.convert_i32x4_s(whole), perBlock * weight);
      v128.store(row + <usize>(x + margin) * 16, f32x4.replace_lane(colour, 3, weight));
    }
    const first = v128.load(row + <usize>margin * 16);
    const last = v128.load(row + <usize>(margin + smallWidth - 1) * 16);
    for (let x = 0; x < margin; x += 1) {
      v128.store(row + <usize>x * 16, first);
      v128.store(row + <usize>(margin + smallWidth + x) * 16, last);
    }
  }
  const firstRow = to + <usize>margin * smallStride;
  const lastRow = firstRow + <usize>(smallHeight - 1) * smallStride;
  for (let y = 1; y <= margin; y += 1) {
    memory.copy(firstRow - <usize>y * smallStride, firstRow, smallStride);
    memory.copy(lastRow + <usize>y * smallStride, lastRow, smallStride);
  }
}

/**
 * Blurs the small picture: each pixel is the mean of those at `count` offsets, in bytes. The result has colours in 1/64
 * and the person's share, and repeats its outermost pixels once on the left and on the right.
 */
export function spreadRoom(
  from: usize,
  person: usize,
  to: usize,
  width: i32,
  height: i32,
  margin: i32,
  offsets: usize,
  count: i32,
): void {
  const stride = <usize>(width + 2 * margin) * 16;
  const targetStride = <usize>(width + 2) * 8;
  for (let y = 0; y < height; y += 1) {
    const row = from + <usize>(y + margin) * stride + <usize>margin * 16;
    const target = to + <usize>y * targetStride + 8;
    for (let x = 0; x < width; x += 1) {
      const place = row + <usize>x * 16;
      let sum = f32x4.splat(0);
      for (let sample = 0; sample < count; sample += 1)
        sum = f32x4.add(sum, v128.load(place + load<i32>(offsets + ((<usize>sample) << 2))));
      const weight = max<f32>(f32x4.extract_lane(sum, 3), 0.001);
      const colour = i32x4.trunc_sat_f32x4_s(times(sum, 64 / weight));
      const share = <i32>load<i16>(person + ((<usize>(y * width + x)) << 1));
      const narrow = i16x8.narrow_i32x4_s(i32x4.replace_lane(colour, 3, share), colour);
      store<i64>(target + <usize>x * 8, i64x2.extract_lane(narrow, 0));
    }
    store<i64>(target - 8, load<i64>(target));
    store<i64>(target + <usize>width * 8, load<i64>(target + <usize>(width - 1) * 8));
  }
}

/** Two pixels of the blurred room, in the picture's own size. */
function roomAt(line: usize, x: i32, shift: i32, phases: usize): v128 {
  const place = 2 * x + 1 - (1 << shift);
  const cells = v128.load(line + ((<usize>((place >> (shift + 1)) + 1)) << 3));
  const phase = <usize>(place & ((2 << shift) - 1)) >> 2;
  return between(
    v128.shuffle<i64>(cells, cells, 0, 0),
    v128.shuffle<i64>(cells, cells, 1, 1),
    v128.load(phases + (phase << 4)),
  );
}

function behind(source: v128, room: v128): v128 {
  const person = v128.shuffle<i16>(room, room, 3, 3, 3, 3, 7, 7, 7, 7);
  return i16x8.shr_s(i16x8.add(between(room, i16x8.shl(source, 6), person), i16x8.splat(32)), 6);
}

/** Puts the person in front of the blurred room. `scratch` has space for a line of the room, and for the phases. */
export function placeRoom(
  from: usize,
  to: usize,
  width: i32,
  height: i32,
  shift: i32,
  room: usize,
  smallWidth: i32,
  smallHeight: i32,
  scratch: usize,
): void {
  const block = 1 << shift;
  const phases = scratch;
  const line = scratch + <usize>block * 8;
  for (let phase = 0; phase < block; phase += 1)
    for (let lane = 0; lane < 4; lane += 1)
      store<i16>(phases + ((<usize>(phase * 4 + lane)) << 1), <i16>(((2 * phase + 1) * 32768) / (2 * block)));

  const roomStride = <usize>(smallWidth + 2) * 8;
  for (let y = 0; y < height; y += 1) {
    const place = 2 * y + 1 - block;
    const cell = place >> (shift + 1);
    const above = room + <usize>max<i32>(0, cell) * roomStride;
    const below = room + <usize>min<i32>(smallHeight - 1, cell + 1) * roomStride;
    const share = i16x8.splat(<i16>(((place & (2 * block - 1)) * 32768) / (2 * block)));
    for (let at: usize = 0; at < roomStride; at += 16)
      v128.store(line + at, between(v128.load(above + at), v128.load(below + at), share));

    const start = <usize>y * <usize>width * 4;
    for (let x = 0; x < width; x += 4) {
      const at = start + <usize>x * 4;
      const pixel = v128.load(from + at);
      const result = i8x16.narrow_i16x8_u(
        behind(i16x8.extend_low_i8x16_u(pixel), roomAt(line, x, shift, phases)),
        behind(i16x8.extend_high_i8x16_u(pixel), roomAt(line, x + 2, shift, phases)),
      );
      v128.store(to + at, v128.bitselect(pixel, result, ALPHA));
    }
  }
}

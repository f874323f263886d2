/*
 * Measures the whole scene at 30 and at 60 frames a second.
 */
import { test } from '../harness/studio';
import { measureWholeScene } from './wholeScene';

test.for([30, 60])('1080p%i', (fps, { computer }) => measureWholeScene(computer, { fps }));

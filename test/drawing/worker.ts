/*
 * Composes the titles once on load and posts them back.
 */
import { composeTitles } from './scene';

self.postMessage(composeTitles());

export { createMedia, type Media, useMedia } from './createMedia';

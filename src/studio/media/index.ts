export { createMedia, type Media } from './createMedia';

/**
 * The levels of spoken sentences, ten per second, in thousandths. FFmpeg's `flite` has spoken them, and
 * `levels.activity` has measured them.
 */
export const SPEECH = {
  /** "Good morning everybody. Today we look at the numbers of last year, and at what we want to do better." */
  greeting: [
    118, 212, 287, 392, 310, 199, 157, 186, 159, 164, 191, 233, 124, 0, 1, 157, 165, 186, 189, 191, 196, 61, 174, 2,
    238, 171, 226, 165, 173, 165, 152, 177, 51, 9, 170, 190, 132, 0, 204, 168, 41, 183, 37, 188, 182, 173, 38, 162, 172,
    180, 92, 179, 164, 171, 11,
  ],
  /** "First, the sales. They have grown by seven percent. That is more than we had hoped for." */
  sales: [
    172, 46, 3, 1, 172, 70, 215, 214, 163, 135, 8, 2, 221, 194, 3, 171, 227, 181, 189, 37, 188, 218, 252, 78, 129, 86,
    183, 56, 1, 42, 163, 224, 159, 219, 173, 104, 222, 212, 219, 188, 185, 203,
  ],
  /** "Thank you. I have a question about the sales. Do they include the new shop, or only the old ones?" */
  question: [
    89, 104, 45, 55, 97, 232, 5, 0, 16, 114, 129, 94, 105, 28, 143, 177, 10, 2, 72, 112, 78, 130, 17, 48, 9, 13, 116,
    122, 114, 17, 2, 0, 6, 75, 119, 188, 182, 76, 6, 169, 10, 63, 99, 88, 31, 99, 148, 2, 2, 0, 121, 115, 232, 69, 135,
    71, 75, 86, 131, 114, 77, 158, 135, 68, 52,
  ],
  /** "Yes, right." */
  agreement: [27, 138, 75, 36, 22, 0, 68, 112, 114, 28],
};

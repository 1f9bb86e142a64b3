/** Office programs copy the pictures of a text as addresses of files, which they delete when they end. */
export const PICTURE_FILES = /(?<=\ssrc=")file:\/\/\/[^"]+/g

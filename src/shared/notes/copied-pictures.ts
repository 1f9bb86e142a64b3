/**
 * Matches the addresses of pictures in HTML that was copied from an office program. These are temporary
 * files, which the program deletes when it exits.
 */
export const PICTURE_FILES = /(?<=\ssrc=")file:\/\/\/[^"]+/g

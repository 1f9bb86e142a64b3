/** A script drives the application: no runtime program starts, and fakes answer in its place. */
export const isE2EMode = process.env.NUV_E2E_MODE === '1'

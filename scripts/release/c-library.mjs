/** Version of this system's C library. Native code that is compiled here may need at least this version. */
export const C_LIBRARY = process.report.getReport().header.glibcVersionRuntime

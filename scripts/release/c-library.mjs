/** What was compiled here may need a C library as new as the one of this system. */
export const C_LIBRARY = process.report.getReport().header.glibcVersionRuntime

/** The route of the results page. */
export const resultsPath = '/search';

/** The version in package.json; the build puts it in. An installed client has a longer one of its own. */
declare const __APP_VERSION__: string;

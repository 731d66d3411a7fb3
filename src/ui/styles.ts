// What every page of the app imports first.
import '@fontsource-variable/ibm-plex-sans/wght.css';
import '@fontsource/ibm-plex-mono/latin-400.css';
import './fonts.css';
import './tokens.css';
import './base.css';

// Tells people whose web engine is too old, instead of leaving them before the splash for ever. In the oldest syntax,
// and in English only: on such an engine nothing else of the app runs.
(function () {
  var ok = false;
  try {
    ok =
      typeof BigInt === 'function' &&
      typeof WebAssembly === 'object' &&
      typeof Promise === 'function' &&
      typeof crypto === 'object' &&
      typeof crypto.getRandomValues === 'function';
  } catch (error) {
    // then it is too old as well
  }
  var splash = document.getElementsByClassName('boot')[0];
  if (ok || !splash) return;
  splash.innerHTML =
    '<div class="boot-text"><p class="boot-name"><b>V</b>esh</p>' +
    '<p>This device’s web engine is too old to run the wallet’s cryptography.</p>' +
    '<p>On Android, update <b>Android System WebView</b> (and Chrome) in the Play Store, then reopen the app. ' +
    'In a browser, please update it or try another one.</p></div>';
})();

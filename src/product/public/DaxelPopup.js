// Markup is cleaned here as in the window that has opened this one.
opener.guardMarkup(globalThis);

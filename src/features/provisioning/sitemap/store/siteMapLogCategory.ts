/** What goes wrong on maps of sites is logged under this name. */
export const siteMapLogCategory = "lumaro.siteMap";

export { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";

/**
 * The tables that hold the schemas of a file. Ids of classes and other items come from one sequence, so that their
 * order is that of the schema's document. The views are what queries over the schemas read. They sort in
 * subqueries: with ORDER BY inside an aggregate, SQLite before 3.44 couldn't open the file.
 */
export const schemaTables = `
CREATE TABLE ento_Schema(Id INTEGER PRIMARY KEY, Name TEXT NOT NULL UNIQUE COLLATE NOCASE, Alias TEXT NOT NULL COLLATE NOCASE,
  VersionMajor INT, VersionWrite INT, VersionMinor INT, DisplayLabel TEXT, Description TEXT, Json TEXT NOT NULL); -- Json: document without items
CREATE TABLE ento_SchemaReference(SchemaId INT, ReferenceId INT, PRIMARY KEY(SchemaId,ReferenceId)) WITHOUT ROWID;
CREATE TABLE ento_Class(Id INTEGER PRIMARY KEY, SchemaId INT NOT NULL REFERENCES ento_Schema(Id), Name TEXT NOT NULL COLLATE NOCASE,
  Kind INT NOT NULL, Modifier INT, DisplayLabel TEXT, Description TEXT, Json TEXT NOT NULL, UNIQUE(SchemaId,Name)); -- Json: without properties
CREATE TABLE ento_ClassBase(ClassId INT, Ordinal INT, BaseClassId INT, PRIMARY KEY(ClassId,Ordinal)) WITHOUT ROWID; -- 0 = base class, 1.. = mixins
CREATE TABLE ento_Property(Id INTEGER PRIMARY KEY, ClassId INT NOT NULL, Ordinal INT, Name TEXT NOT NULL COLLATE NOCASE,
  Kind INT NOT NULL CHECK(Kind BETWEEN 0 AND 4), TypeName TEXT, ExtendedTypeName TEXT, DisplayLabel TEXT, Json TEXT NOT NULL,
  UNIQUE(ClassId,Name)); -- TypeName of a navigation property: the full name of its relationship
CREATE TABLE ento_Item(Id INTEGER PRIMARY KEY, SchemaId INT NOT NULL, Type TEXT NOT NULL, Name TEXT NOT NULL COLLATE NOCASE,
  DisplayLabel TEXT, Json TEXT NOT NULL, UNIQUE(SchemaId,Name)); -- enumerations, kinds of quantity, categories, units, formats ...
CREATE TABLE ento_CustomAttribute(ContainerType INT, ContainerId INT, ClassId INT, Ordinal INT, Instance TEXT,
  PRIMARY KEY(ContainerType,ContainerId,ClassId)) WITHOUT ROWID; -- ContainerType: as in the schema model, 1 = schema
CREATE TABLE ento_Map(ClassId INT, Path TEXT COLLATE NOCASE, TableName TEXT NOT NULL, ColumnName TEXT NOT NULL, Storage TEXT NOT NULL,
  PRIMARY KEY(ClassId,Path)) WITHOUT ROWID; -- what a class adds to those that it derives from; Path "" names a table with a row for each instance
CREATE TABLE ento_cache_ClassHierarchy(ClassId INT NOT NULL, BaseClassId INT NOT NULL, UNIQUE(BaseClassId,ClassId)); -- local, reflexive, rebuilt
CREATE VIEW ento_SchemaDef AS SELECT Id, Name, Alias, VersionMajor, VersionWrite, VersionMinor, DisplayLabel, Description, Json,
  (SELECT json_group_array(json_object('name', Name, 'version', VersionMajor||'.'||VersionWrite||'.'||VersionMinor))
    FROM (SELECT r.* FROM ento_SchemaReference sr JOIN ento_Schema r ON r.Id=sr.ReferenceId WHERE sr.SchemaId=ento_Schema.Id ORDER BY r.Id))
    AS "References" FROM ento_Schema;
CREATE VIEW ento_ClassDef AS SELECT Id, SchemaId, Name, Kind, Modifier, DisplayLabel, Description,
  iif(EXISTS (SELECT 1 FROM ento_Property p WHERE p.ClassId=ento_Class.Id),
    json_set(Json, '$.properties', json((SELECT json_group_array(json(p.Json))
      FROM (SELECT Json FROM ento_Property WHERE ClassId=ento_Class.Id ORDER BY Ordinal) p))), Json) AS Json
  FROM ento_Class;
CREATE VIEW ento_PropertyCategoryDef AS SELECT Id, SchemaId, Name, DisplayLabel, Json->>'description' AS Description, Json->>'priority' AS Priority
  FROM ento_Item WHERE Type='PropertyCategory';
`;
